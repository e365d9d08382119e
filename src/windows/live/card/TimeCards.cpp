/*
 * Opens, finds and frees the numbered time cards. No list of its own is kept: the cards are picked
 * from all forms, and the last one open is the target for further cars and comparisons. A closed
 * card is just hidden and is deleted when the next one is made, so pointers to cards shouldn't be
 * held across a dialog. New cards take their options and look from the unnumbered one.
 */
#include "TimeCards.h"

#include "Dialogs.h"
#include "FormSettings.h"
#include "Guarded.h"
#include "Host.h"
#include "Model.h"
#include "Places.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TimeCard.h"

namespace {

std::vector<TfrmTimeCard *> openCards()
{
    std::vector<TfrmTimeCard *> cards = TimeCards();
    std::erase_if(cards, [](const TfrmTimeCard *card) { return card->isHidden(); });
    return cards;
}

/// In place of those that were closed.
TfrmTimeCard &newCard()
{
    // Both lists are made before the new card, which is still hidden and would be deleted with the
    // closed ones. These still count for the number: with 1 open and 2 closed, the new card gets
    // 3.
    const std::vector<TfrmTimeCard *> known = TimeCards(), cards = openCards();
    auto &card = *new TfrmTimeCard(known.empty() ? 1 : known.back()->Tag + 1);
    for (TfrmTimeCard *other : known)
        if (other->isHidden())
            delete other;
    card.listensTo =
        Change::Laps | Change::Tick | Change::Cleared | Change::Options | Change::TeamCar;

    // What the settings have under its own name comes before what the last card had.
    const SettingsFile settings(MainSettingsFile());
    TfrmTimeCard *model = frmTimeCard();
    if (model)
        card.takeOptionsOf(*model);
    card.LoadSettings(settings);
    // After the settings, so that the font and size last used win over the saved ones.
    if (model)
        card.takeLookOf(*model);
    if (!cards.empty()) {
        const QRect beside(cards.back()->WindowPosition().topLeft() + QPoint(10, 10),
                           card.WindowPosition().size());
        card.setWindowPosition(beside);
        fitOntoDesktop(card);
        // From 100,100 the new card goes to 110,110. If the desktop made it move from there, it
        // could cover the last one.
        if (card.WindowPosition() != beside) // the last one may stand at the edge, too
            stepAside(card);
    }
    // LoadSettings() left this out, as the card was hidden.
    LoadDocking(card, settings);
    return card;
}

} // namespace

TfrmTimeCard *frmTimeCard()
{
    // Null if there is no such form, which callers have to test.
    return dynamic_cast<TfrmTimeCard *>(Form::byName(u"frmTimeCard"_qs));
}

// Closed cards are included, the model with its negative Tag isn't.
std::vector<TfrmTimeCard *> TimeCards()
{
    std::vector<TfrmTimeCard *> cards;
    for (Form *form : Form::all()) {
        if (auto *card = dynamic_cast<TfrmTimeCard *>(form); card && card->Tag >= 0)
            cards.push_back(card);
    }
    return cards;
}

void freeTimeCards()
{
    for (TfrmTimeCard *card : TimeCards()) {
        card->hide();
        delete card;
    }
}

TfrmTimeCard *OpenTimeCard(const QString &car)
{
    TfrmTimeCard *card = nullptr;
    const bool isOpened = guarded("OpenTimeCard", [&] {
        const std::vector<TfrmTimeCard *> cards = openCards();
        // Looks for the car that a card was opened for; one that merely lists it among others
        // doesn't count.
        const auto known = std::ranges::find(cards, car, &TfrmTimeCard::CardCar);
        card = known == cards.end() ? &newCard() : *known;
        card->CardCar = car;
        // The check can come from the model or an earlier use. RefreshTimeCard() sets it again if
        // no car is given.
        card->mnuShowAll.setChecked(false);
        card->RefreshTimeCard(car);
        card->bringUp();
    });
    if (!isOpened)
        host().announce(u"Error Adding TimeCard. Please try again"_qs);
    // If a step failed, card may already be set, so the outcome decides.
    return isOpened ? card : nullptr;
}

void addToLastTimeCard(const QString &car)
{
    const std::vector<TfrmTimeCard *> cards = openCards();
    if (cards.empty())
        OpenTimeCard(car);
    else
        cards.back()->AddCarToTimeCard(car);
}

void DisplayTimeCard()
{
    const std::vector<TfrmTimeCard *> cards = openCards();
    for (TfrmTimeCard *card : cards) {
        card->refreshRows();
        card->bringUp();
    }
    // Without a number the new card shows all cars.
    if (cards.empty())
        OpenTimeCard(
            dialogs()
                .inputBox(u"Time Card"_qs, u"Car Number to Display"_qs, TeamCarRecord().Number)
                .trimmed());
}

void compareOnLastTimeCard()
{
    const auto last = [] {
        const std::vector<TfrmTimeCard *> cards = openCards();
        return cards.empty() ? nullptr : cards.back();
    };
    // Asked before a card is opened, so a refused answer leaves no new card behind.
    const ComparedLaps laps = askForComparedLaps(last() ? last()->CarList : QStringList());
    // A layout may have closed the card meanwhile.
    if (TfrmTimeCard *card = last() ? last() : OpenTimeCard(laps.first)) {
        card->bringUp();
        card->Compare2Laps(laps);
    }
}
