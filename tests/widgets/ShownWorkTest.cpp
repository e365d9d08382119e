#include "ShownWork.h"
#include "DataGrid.h"
#include "Form.h"
#include "Host.h"
#include "TextLiterals.h"

#include <gtest/gtest.h>

#include <ctime>

namespace {

class Table : public Form
{
public:
    Table() : Form(u"frmTable"_qs) { show(); }

    TDBGrid *grid = new TDBGrid(this);
    int refreshes = 0;

protected:
    void FormShow() override { ++refreshes; }
};

class ShownWork : public testing::Test
{
protected:
    ShownWork()
    {
        host().byAndBy = [this](Host::Step step) { later = std::move(step); };
    }
    ~ShownWork() override { host() = {}; }

    /// Three steps, each longer than the user would wait.
    void begin()
    {
        steps = 0;
        workOnShown(*table->grid, u"Copying"_qs, [this] {
            for (const std::clock_t end = std::clock() + CLOCKS_PER_SEC / 18; std::clock() < end;) {
            }
            return ++steps / 3.0;
        });
    }

    std::unique_ptr<Table> table = std::make_unique<Table>();
    Host::Step later;
    int steps = 0;
};

} // namespace

TEST_F(ShownWork, itsWindowKeepsWhatItShowsUntilItIsDone)
{
    begin();
    EXPECT_EQ(steps, 1);
    const int former = table->refreshes;
    table->refresh();
    EXPECT_TRUE(later());
    EXPECT_EQ(table->refreshes, former);
    EXPECT_FALSE(later());
    EXPECT_EQ(steps, 3);
    table->refresh();
    EXPECT_EQ(table->refreshes, former + 1);
}

TEST_F(ShownWork, isFinishedBeforeItsTableChanges)
{
    RecordSet others;
    for (const std::function<void()> &change :
         {std::function<void()>([this] { table->grid->setColumns({}); }),
          std::function<void()>([&] { table->grid->setRecords(&others); })}) {
        begin();
        EXPECT_EQ(steps, 1);
        change();
        EXPECT_EQ(steps, 3);
    }
}

TEST_F(ShownWork, isFinishedBeforeItsWindowCloses)
{
    begin();
    table->close();
    EXPECT_EQ(steps, 1);
    EXPECT_TRUE(table->isVisible());
    while (later()) {
    }
    EXPECT_EQ(steps, 3);
    QCoreApplication::processEvents();
    EXPECT_FALSE(table->isVisible());

    table->show();
    begin();
    table->hide();
    EXPECT_EQ(steps, 3);
    EXPECT_FALSE(later());

    table->show();
    begin();
    table.reset();
    EXPECT_FALSE(later());
    EXPECT_EQ(steps, 1);
}
