#include "Updater.h"

#include "DebugLog.h"
#include "Job.h"
#include "ProgramTitle.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "SystemFacts.h"
#include "TextLiterals.h"
#include "Transfer.h"

#include <QBuffer>
#include <QLabel>
#include <QLocale>
#include <QRegularExpression>
#include <QUrl>
#include <QVBoxLayout>
#include <QVersionNumber>

namespace {

constexpr qint64 LongestAnswer = 4096;
constexpr int LongestSilence = 5; ///< seconds; the program's end waits for the job

struct Offer
{
    Outcome outcome;
    QString version;
    QDate date;
};

QString shortDate(DateTime date)
{
    return QLocale().toString(fromDateTime(date).date(), QLocale::ShortFormat);
}

QString requestTo(const QString &address)
{
    const auto encoded = [](const QString &text) {
        return QString::fromLatin1(QUrl::toPercentEncoding(text));
    };
    return address + (address.contains(u'?') ? u"&machine="_qs : u"?machine="_qs)
        + encoded(GetLocalComputerName()) + u"&version="_qs + encoded(ProgramVersion())
        + u"&user="_qs + encoded(GetLocalUserName());
}

Offer fetchOffer(const QString &request)
{
    QBuffer answer;
    answer.open(QIODevice::WriteOnly);
    if (const TransferOutcome got = httpGet(request, answer, LongestAnswer, LongestSilence); !got)
        return {got, {}, {}};
    const auto line = [text = QString::fromUtf8(answer.data())](const QString &pattern) {
        return QRegularExpression(u"(?m)^%1\\s*$"_qs.arg(pattern)).match(text).captured(1);
    };
    const QString version = line(uR"(version=(\d{1,9}(\.\d{1,9}){0,3}))"_qs);
    const QDate date = QDate::fromString(line(uR"(date=([-\d]{10}))"_qs), Qt::ISODate);
    return {{!version.isEmpty() && date.isValid(), u"the answer has no version and date"_qs},
            version,
            date};
}

} // namespace

TBrivoUpdater::TBrivoUpdater(const QString &version, DateTime date)
    : Form(u"frmUpdater"_qs),
      currentversion(ProgramVersion()),
      updateversion(version),
      updatedate(date)
{
    setWindowTitle(u"About"_qs);
    const QString verdict =
        NeedUpdate() ? u"New Version Available."_qs : u"This version is up to date."_qs;
    const QString versions = u"Current version: V%1\nOn the update server: V%2 of %3"_qs.arg(
        currentversion, updateversion, shortDate(updatedate));
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(20, 20, 20, 20);
    layout->setSpacing(14);
    for (const QString &text : {ProgramTitle, verdict, versions, LoadVersionInfo().join(u'\n')}) {
        auto *label = new QLabel(text);
        label->setTextFormat(Qt::PlainText);
        label->setTextInteractionFlags(Qt::TextSelectableByMouse);
        layout->addWidget(label);
    }
    adjustSize();
}

bool TBrivoUpdater::NeedUpdate() const
{
    const auto numberOf = [](const QString &version) {
        return QVersionNumber::fromString(version).normalized(); // "1.0" is "1.0.0"
    };
    return numberOf(updateversion) > numberOf(currentversion);
}

QString TBrivoUpdater::notice() const
{
    return u"New Version Available. Updated %1 V%2 vs Current Version V%3"_qs.arg(
        shortDate(updatedate), updateversion, currentversion);
}

void askForUpdate(QObject &receiver, std::function<void(const TBrivoUpdater &)> answered)
{
    const QString address =
        SettingsFile(MainSettingsFile()).text(u"Update"_qs, u"Address"_qs).trimmed();
    if (address.isEmpty())
        return;
    runJob(
        &receiver, [request = requestTo(address)] { return fetchOffer(request); },
        [answered = std::move(answered)](const Offer &offer) {
            if (!offer.outcome) // at a track there is often no way out, which is no news
                return DebugLog.write(u"Update check failed: "_qs + offer.outcome.reason);
            answered(*new TBrivoUpdater(offer.version, toDateTime(offer.date.startOfDay())));
        });
}
