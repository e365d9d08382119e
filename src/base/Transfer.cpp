#include "Transfer.h"

#include "TextLiterals.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QUrl>

#include <curl/curl.h>

#include <atomic>
#include <limits>
#include <memory>

namespace {

using Curl = std::unique_ptr<CURL, decltype(&curl_easy_cleanup)>;

std::atomic<qint64> lastMoment = std::numeric_limits<qint64>::max();

/// Asked every second, also while nothing arrives.
int isTimeOver(void *, curl_off_t, curl_off_t, curl_off_t, curl_off_t)
{
    return QDeadlineTimer::current().deadline() > lastMoment;
}

Curl newTransfer(const QUrl &url, int silenceSeconds)
{
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    Curl curl(ready == CURLE_OK ? curl_easy_init() : nullptr, curl_easy_cleanup);
    if (!curl)
        throw std::bad_alloc();
    curl_easy_setopt(curl.get(), CURLOPT_URL, url.toEncoded().constData());
    curl_easy_setopt(curl.get(), CURLOPT_PROTOCOLS_STR, "ftp,http,https");
    curl_easy_setopt(curl.get(), CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(curl.get(), CURLOPT_NOSIGNAL, 1L); // other threads run
    curl_easy_setopt(curl.get(), CURLOPT_CONNECTTIMEOUT, long(silenceSeconds));
    curl_easy_setopt(curl.get(), CURLOPT_SERVER_RESPONSE_TIMEOUT, long(silenceSeconds));
    curl_easy_setopt(curl.get(), CURLOPT_LOW_SPEED_LIMIT, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_LOW_SPEED_TIME, long(silenceSeconds));
    curl_easy_setopt(curl.get(), CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt(curl.get(), CURLOPT_XFERINFOFUNCTION, isTimeOver);
    return curl;
}

TransferOutcome run(const Curl &curl)
{
    char detail[CURL_ERROR_SIZE] = "";
    curl_easy_setopt(curl.get(), CURLOPT_ERRORBUFFER, detail);
    const CURLcode code = curl_easy_perform(curl.get());
    curl_easy_setopt(curl.get(), CURLOPT_ERRORBUFFER, nullptr); // saying goodbye may fail, too
    curl_off_t connectTime = 0;
    curl_easy_getinfo(curl.get(), CURLINFO_CONNECT_TIME_T, &connectTime);

    TransferOutcome outcome;
    outcome.succeeded = code == CURLE_OK;
    outcome.connected = connectTime > 0 && code != CURLE_LOGIN_DENIED;
    if (!outcome)
        outcome.reason = QString::fromUtf8(*detail ? detail : curl_easy_strerror(code));
    return outcome;
}

size_t readFile(char *data, size_t, size_t size, void *file)
{
    const qint64 read = static_cast<QFile *>(file)->read(data, size);
    return read < 0 ? CURL_READFUNC_ABORT : read;
}

struct Download
{
    QIODevice &target;
    qint64 left;
};

size_t writeDownload(char *data, size_t, size_t size, void *to)
{
    Download &download = *static_cast<Download *>(to);
    download.left -= size;
    return download.left < 0 ? 0 : qMax<qint64>(0, download.target.write(data, size));
}

} // namespace

void endTransfersWithin(int milliseconds)
{
    lastMoment = milliseconds < 0 ? std::numeric_limits<qint64>::max()
                                  : QDeadlineTimer(milliseconds).deadline();
}

TransferOutcome ftpPut(const FtpServer &server, const QString &file, const QString &remoteFile,
                       int silenceSeconds)
{
    QFile source(file);
    if (!source.open(QIODevice::ReadOnly))
        return {{false, source.errorString()}};
    QUrl url;
    url.setScheme(u"ftp"_qs);
    url.setAuthority(server.host);
    url.setPath(u'/' + remoteFile, QUrl::DecodedMode);

    const Curl curl = newTransfer(url, silenceSeconds);
    curl_easy_setopt(curl.get(), CURLOPT_USERNAME, server.user.toUtf8().constData());
    curl_easy_setopt(curl.get(), CURLOPT_PASSWORD, server.password.toUtf8().constData());
    curl_easy_setopt(curl.get(), CURLOPT_FTP_FILEMETHOD, long(CURLFTPMETHOD_NOCWD));
    if (!server.passive)
        curl_easy_setopt(curl.get(), CURLOPT_FTPPORT, "-");
    curl_easy_setopt(curl.get(), CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_INFILESIZE_LARGE, curl_off_t(source.size()));
    curl_easy_setopt(curl.get(), CURLOPT_READFUNCTION, readFile);
    curl_easy_setopt(curl.get(), CURLOPT_READDATA, &source);
    return run(curl);
}

TransferOutcome httpGet(const QString &address, QIODevice &target, qint64 limit, int silenceSeconds)
{
    Download download{target, limit};
    const Curl curl = newTransfer(QUrl(address), silenceSeconds);
    curl_easy_setopt(curl.get(), CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_MAXREDIRS, 5L);
    curl_easy_setopt(curl.get(), CURLOPT_FAILONERROR, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_WRITEFUNCTION, writeDownload);
    curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, &download);
    return run(curl);
}
