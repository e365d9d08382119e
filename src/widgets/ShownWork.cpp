/*
 * Runs long work on a control's contents in steps. workOnShown() first tries to get it done within
 * a moment; failing that, a Cover takes the work into its queue, shows the progress, and is driven
 * by a callback handed to the host. The other functions find the covers of a control or form
 * through a shared list.
 */
#include "ShownWork.h"

#include "Form.h"
#include "Guarded.h"
#include "Host.h"
#include "TextLiterals.h"
#include "Turn.h"

#include <QLabel>
#include <QPointer>
#include <QScopedValueRollback>

#include <ctime>
#include <deque>

namespace {

class Cover;
// Does not own them. A cover enters in its constructor and leaves in end() or, when its control is
// deleted earlier, in its destructor.
std::vector<Cover *> covers;

/// Lies over the control, so that no click changes what it shows.
class Cover : public QWidget
{
public:
    explicit Cover(QWidget &control) : QWidget(&control), m_progress(new QLabel(this))
    {
        const QWidget *widget = &control;
        while (widget && !qobject_cast<const Form *>(widget))
            widget = widget->parentWidget();
        // Stays null when neither the control nor a parent is a Form; then nothing is refreshed or
        // closed at the end.
        m_form = qobject_cast<Form *>(const_cast<QWidget *>(widget));
        // Otherwise a click that the cover ignores would go on to the control, its parent.
        setAttribute(Qt::WA_NoMousePropagation);
        setCursor(Qt::BusyCursor);
        resize(control.size());
        control.installEventFilter(this);
        m_progress->setAutoFillBackground(true);
        m_progress->setMargin(6);
        covers.push_back(this);
        show();
    }
    ~Cover() override { std::erase(covers, this); }

    const Form *form() const { return m_form; }
    void closeWindowAfterwards() { m_isLast = true; }
    /// Behind what is under way.
    void add(const QString &doing, std::function<double()> step)
    {
        m_works.push_back({doing, std::move(step)});
    }
    /// For some milliseconds; false when nothing is left.
    bool goOn()
    {
        if (m_isBusy) // with a question that a step has asked
            return true;
        // Tells the callback to stop, also when finish() has emptied the queue in the meantime.
        if (m_works.empty())
            return false;
        double part = 1;
        {
            const QScopedValueRollback busy(m_isBusy, true);
            const bool isWhole = guarded(
                "Output", [&] { takeTurn([&] { return (part = m_works.front().step()) < 1; }); });
            // Work whose step failed is dropped like finished work, so the same error does not
            // come again and again.
            if (!isWhole || part >= 1)
                m_works.pop_front();
        }
        // A part of 0.456 shows as 45 %. After a part of 1 the next work in the queue starts at 0
        // %.
        if (m_works.empty())
            end();
        else
            tell(m_works.front().doing, part < 1 ? int(part * 100) : 0);
        return !m_works.empty();
    }
    void finish()
    {
        // Without the test of m_isBusy this would never end inside a step, since goOn() then
        // returns true without doing anything.
        while (!m_isBusy && goOn()) {
        }
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Resize)
            resize(parentWidget()->size());
        return false;
    }

private:
    struct Work
    {
        QString doing;
        std::function<double()> step;
    };

    void tell(const QString &doing, int percent)
    {
        // One arg() call takes both values, so a %1 or %2 inside the first is not replaced by the
        // second.
        const QString text = u"%1 %2 %"_qs.arg(doing, QString::number(percent));
        if (text == m_progress->text())
            return;
        m_progress->setText(text);
        m_progress->adjustSize();
        m_progress->move(rect().center() - m_progress->rect().center());
    }
    void end()
    {
        // Leaves the list now, not on deletion, so that the form no longer counts as worked on
        // when it refreshes or closes.
        std::erase(covers, this);
        hide();
        // Not a plain delete: goOn() still reads m_works after this method returns.
        deleteLater();
        if (m_form && m_isLast)
            QMetaObject::invokeMethod(m_form, &Form::close, Qt::QueuedConnection);
        else if (m_form)
            m_form->refreshSoon();
    }

    QPointer<Form> m_form;
    std::deque<Work> m_works;
    QLabel *m_progress;
    bool m_isBusy = false;
    bool m_isLast = false; ///< the user has closed the window
};

/// What takes the processor a moment only, also on a busy machine.
bool isDoneAtOnce(const std::function<double()> &step)
{
    constexpr std::clock_t Moment = CLOCKS_PER_SEC / 20;
    // The limits are checked after a step, so at least one runs, and a long one is not cut short.
    const std::clock_t end = std::clock() + Moment;
    const QDeadlineTimer latest(500); // a slow disk
    while (step() < 1)
        if (std::clock() > end || latest.hasExpired())
            return false;
    return true;
}

} // namespace

void workOnShown(QWidget &control, const QString &doing, std::function<double()> step)
{
    // New work for a covered control is queued untried; run here, it would overtake what is under
    // way.
    const auto former = std::ranges::find(covers, &control, &QWidget::parentWidget);
    if (former != covers.end())
        return (*former)->add(doing, std::move(step));
    if (isDoneAtOnce(step))
        return;
    // The cover goes on with the same function, so the steps already taken count and the function
    // itself must remember how far it is.
    auto *cover = new Cover(control);
    cover->add(doing, std::move(step));
    // Once the control has taken the cover with it, the pointer is null and the callback returns
    // false.
    host().byAndBy([cover = QPointer(cover)] { return cover && cover->goOn(); });
}

void finishWorkOn(const QWidget &control)
{
    // Walks a copy, because finish() removes covers from the list.
    for (Cover *cover : std::vector(covers))
        if (cover->parentWidget() == &control || cover->form() == &control)
            cover->finish();
}

bool isWorkedOn(const Form &form)
{
    return std::ranges::find(covers, &form, &Cover::form) != covers.end();
}

bool closesAfterWork(const Form &form)
{
    const auto cover = std::ranges::find(covers, &form, &Cover::form);
    if (cover == covers.end())
        return false;
    (*cover)->closeWindowAfterwards();
    return true;
}
