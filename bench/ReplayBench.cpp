#include "InputPass.h"
#include "LineBuffer.h"
#include "Model.h"
#include "ModelSettings.h"
#include "RMonDecoder.h"
#include "SessionStore.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TimeGearDecoder.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>

#include <cstdio>

// How long a raw-feed log takes through the decoders into the tables, as in a replay without
// windows: microseconds per line in every part of the log, the last as short as the first.

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    QFile log(application.arguments().value(1));
    if (!log.open(QIODevice::ReadOnly)) {
        std::puts("replay-bench LOG");
        return 2;
    }
    const QTemporaryDir folder;
    DataFolder = DatabaseFolder = folder.path() + u'/';
    DataFilePath = DataFolder + u"bench"_qs;
    OpenSessionDatabase(u"bench.abs"_qs, true);
    TRMON rmonitor;
    rmonitor.CreateFilters();
    TTimeGear timegear;
    timegear.CreateFilters();
    InputPass pass(rmonitor, timegear);

    const qint64 part = log.size() / 10 + 1;
    while (!log.atEnd()) {
        const int before = rmonitor.incount + timegear.incount;
        const qint64 end = log.pos() + part;
        QElapsedTimer timer;
        timer.start();
        while (log.pos() < end && !log.atEnd()) {
            InputBuffer.append(log.read(100000));
            while (!pass.run(50)) {
            }
        }
        const int lines = rmonitor.incount + timegear.incount - before;
        std::printf("%9d lines  %6.2f us each\n", lines,
                    double(timer.nsecsElapsed()) / 1000 / lines);
    }
    std::printf("%d bad records\n", rmonitor.errorcount + timegear.errorcount);
    CloseSessionDatabase(); // before its folder goes
}
