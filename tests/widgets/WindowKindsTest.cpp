#include "WindowKinds.h"
#include "Form.h"
#include "TextLiterals.h"

#include <gtest/gtest.h>

namespace {

class Card : public Form
{
public:
    Card() : Form(u"frmTimeCard"_qs) {}
    void FormCreate() override { ++created; }
    void onChange(Changes, int car) override { cars.push_back(car); }
    int created = 0;
    std::vector<int> cars;
};

TEST(WindowKinds, visibleWindowsHearOfTheirChangesOnly)
{
    windowKinds() = {{.name = u"frmTimeCard"_qs,
                      .menuItem = u"mnuTimeCard"_qs,
                      .changes = Change::Laps | Change::CarCrossed,
                      .create = [] { return new Card; }}};
    const std::unique_ptr<Card> card(dynamic_cast<Card *>(windowFor(u"mnuTimeCard"_qs)));
    ASSERT_TRUE(card);
    EXPECT_EQ(windowFor(u"frmTimeCard"_qs), card.get());
    EXPECT_EQ(windowFor(u"frmNone"_qs), nullptr);
    EXPECT_EQ(card->created, 1);

    announceChange(Change::CarCrossed, 7);
    card->show();
    announceChange(Change::CarCrossed, 12);
    announceChange(Change::Splits, 5);
    EXPECT_EQ(card->cars, std::vector{12});
    windowKinds().clear();
}

} // namespace
