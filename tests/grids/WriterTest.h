/*
 * Base fixture for tests of results columns. The model is global, so it is emptied on
 * construction, before a derived constructor fills it, and again on destruction. Tests look a
 * column up by title and have its field write the cell for a car.
 */
#pragma once

#include "Cars.h"
#include "ModelSettings.h"
#include "Printing.h"
#include "ResultsWriters.h"
#include "TemporaryDataFolder.h"

#include <gtest/gtest.h>

/// An empty race with times of three decimals.
class WriterTest : public testing::Test
{
protected:
    WriterTest() { reset(); }
    ~WriterTest() override { ResetModel(); }

    static void reset()
    {
        ResetModel();
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.TimeUnitFactor = 1;
        SessionRecord.Decimals = 3;
    }

    /// What a column shows for a car.
    static ResultsCell cell(const QString &title, const TCompetitorInfo &car,
                            const ResultsOptions &options = {})
    {
        const ResultsColumn column = resultsColumn(title);
        // An unknown title gives a text that fails the comparison, instead of a call through a
        // null pointer.
        return column.field
            ? column.field->write(car, {ShownSession(), options, column.section, column.number})
            : u"no such column"_qs;
    }
    static QString text(const QString &title, const TCompetitorInfo &car,
                        const ResultsOptions &options = {})
    {
        return cell(title, car, options).text;
    }

private:
    // As a member it exists before the constructor body resets the model and outlives the reset in
    // the destructor.
    const TemporaryDataFolder m_dataFolder;
};
