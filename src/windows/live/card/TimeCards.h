#pragma once

#include <QString>

#include <vector>

class TfrmTimeCard;

/// The card that holds what new ones begin with; null where the program has none.
TfrmTimeCard *frmTimeCard();
/// All others, the oldest first. A closed one stays, hidden and empty, until the next one opens.
std::vector<TfrmTimeCard *> TimeCards();
void freeTimeCards();

/// Brings the car's card into view, or opens one. A failure is announced; the result is null then.
TfrmTimeCard *OpenTimeCard(const QString &car);
/// To the newest open card; without any it gets its own.
void addToLastTimeCard(const QString &car);

// Commands of the main menu

/// Refreshes the open cards and brings them into view; without any, asks for a car.
void DisplayTimeCard();
void compareOnLastTimeCard();
