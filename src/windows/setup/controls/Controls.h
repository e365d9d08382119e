#pragma once

#include "Colors.h"
#include "Values.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QTableWidget>

/// A control that keeps nothing itself: it shows what is so elsewhere, and passes the user's
/// change on at once.
class Bound
{
public:
    explicit Bound(QWidget *self) : widget(*self) {}
    virtual ~Bound() = default;

    Bound &named(const char *name);
    Bound &hint(QStringView text);
    Bound &enabledIf(Condition condition); ///< and whatever was asked before
    Bound &visibleIf(Condition condition);

    /// Shows what is so now, and changes nothing. What the user is typing stays.
    void follow();
    virtual void dropTyping() {} ///< also what was refused

    QWidget &widget;
    Action onUsed; ///< other controls may have to follow

protected:
    virtual void showValue() = 0;
    void use(const Action &change);

private:
    std::vector<Condition> m_conditions;
    Condition m_isVisible;
};

class BoundCheck : public QCheckBox, public Bound
{
public:
    BoundCheck(QString caption, Value<bool> value);
    const Value<bool> value;

private:
    void showValue() override { setChecked(value.get()); }
};

/// Which of its neighbours go off is up to the value.
class BoundRadio : public QRadioButton, public Bound
{
public:
    BoundRadio(const QString &caption, Value<bool> value);
    const Value<bool> value;

private:
    void showValue() override { setChecked(value.get()); }
};

/// Enter, or leaving it, passes the text on; one that is refused turns it red. Esc takes it back.
class BoundEdit : public QLineEdit, public Bound
{
public:
    explicit BoundEdit(TypedValue value);
    const TypedValue value;

    void commit();
    void dropTyping() override;
    bool isRefused() const { return m_isRefused; }

private:
    void showValue() override;
    void setRefused(bool refused);
    void keyPressEvent(QKeyEvent *event) override;

    bool m_isRefused = false;
};

/// One of some names. A value that is none of them is offered too.
class BoundPick : public QComboBox, public Bound
{
public:
    BoundPick(Value<QString> value, std::function<QStringList()> names);
    const Value<QString> value;

private:
    void showValue() override;
    void wheelEvent(QWheelEvent *event) override; ///< scrolls the page, and picks nothing

    std::function<QStringList()> m_names;
    QStringList m_offered;
};

/// Shows the colour, and asks for another.
class BoundColor : public QPushButton, public Bound
{
public:
    BoundColor(const QString &title, Value<Color> value);
    const Value<Color> value;

private:
    void showValue() override;
    void paintEvent(QPaintEvent *event) override;

    QColor m_shown;
};

class BoundButton : public QPushButton, public Bound
{
public:
    BoundButton(Text caption, Action action);

private:
    void showValue() override { setText(m_caption()); }

    Text m_caption;
};

class BoundLabel : public QLabel, public Bound
{
public:
    explicit BoundLabel(Text text);

private:
    void showValue() override { setText(m_text()); }

    Text m_text;
};

/// The options that a submenu gets at run time: classes, ratings, sections.
class BoundList : public QListWidget, public Bound
{
public:
    /// The noun is what one entry is: "Class".
    BoundList(MenuItem &submenu, const QString &noun);
    MenuItem &submenu;

private:
    void showValue() override;
    void toggle(const QString &caption);
    void paintEvent(QPaintEvent *event) override;

    QString m_noun;
};

/// Rows of texts. The first text of a row tells it from the others.
class BoundTable : public QTableWidget, public Bound
{
public:
    using Rows = std::vector<QStringList>;
    struct Source
    {
        std::function<QStringList()> titles;
        std::function<Rows()> rows;
        QString whileEmpty;
        std::vector<int> editable = {}; ///< columns
        /// False turns the cell red.
        std::function<bool(const QString &key, int column, const QString &text)> set = {};
    };
    explicit BoundTable(Source source);

    QString currentKey() const; ///< empty while no row is chosen
    void dropTyping() override;

private:
    void showValue() override;
    void edited(QTableWidgetItem &cell);
    void paintEvent(QPaintEvent *event) override;

    Source m_source;
    QStringList m_titles;
    Rows m_rows; ///< as last shown
    bool m_isFilling = false;
};
