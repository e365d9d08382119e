#include "Imports.h"
#include "Model.h"
#include "RecordStream.h"

int LoadTelemetryLog(QIODevice &Stream)
{
    TelemetryLog.resize(CompetitorList.size());
    int car = 0;
    while (car < TelemetryLog.size() && readPart(Stream, TelemetryLog[car]))
        ++car;
    return car;
}
