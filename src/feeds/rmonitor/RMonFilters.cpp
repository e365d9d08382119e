#include "RMonDecoder.h"

void TRMON::ToggleFilters(Filter box)
{
    if (box == TabDelimiter)
        m_delimiter = InputFilters[TabDelimiter].checked ? u'\t' : u',';
}
