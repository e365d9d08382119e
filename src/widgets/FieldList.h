#pragma once

#include <QComboBox>

#include <functional>

class TStringGrid;

/// For a grid whose titles say what its columns show: the list that opens over a title.
class FieldList : public QComboBox
{
public:
    explicit FieldList(TStringGrid &grid);

    void openOver(int column, const QStringList &codes);
    void leave(); ///< without effect
    /// The user has chosen or left. A code of the list comes in the list's spelling.
    std::function<void(const QString &code, bool isListed)> onChosen;

protected:
    bool event(QEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void finish();

    TStringGrid &m_grid;
    bool m_isNewColumn = false; ///< without a title so far
};

/// One without a title before this column, or at the end for -1. Returns its place.
int insertGridColumn(TStringGrid &grid, int column);
/// False for -1, and for the only one.
bool deleteGridColumn(TStringGrid &grid, int column);
