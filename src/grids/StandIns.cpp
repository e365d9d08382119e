#include "ResultsWriters.h"

// Takes the place of tables that are still to come: whoever brings one deletes it here.

std::span<const ResultsField> pitStopFields()
{
    return {};
}
std::span<const ResultsField> speedFields()
{
    return {};
}
