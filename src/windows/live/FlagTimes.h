#pragma once

#include "GridWindow.h"
#include "RecordSet.h"

struct CellView;

/// The flag periods as the session's database has them: when each began, who led, how long it
/// lasted. Columns, order and filter of the records stay.
void ReadFlagTimes(RecordSet &records);
/// What the window shows of a value, in the colour of the row's flag.
void ShowFlagTime(const RecordSet &records, int row, const QString &field, CellView &cell);

class TfrmFlagTimes : public GridWindow
{
public:
    TfrmFlagTimes();

protected:
    void fillGrid() override;
    QString columnFile() const override;

private:
    RecordSet m_records;
};
