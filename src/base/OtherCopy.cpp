#include "OtherCopy.h"

#include "TextLiterals.h"

#include <QCoreApplication>
#include <QLocalServer>
#include <QLocalSocket>

namespace {

QString socketOf(qint64 process)
{
    return u"velorin-%1"_qs.arg(process);
}

} // namespace

void onCallOfOtherCopy(QObject *owner, std::function<void()> comeForward)
{
    auto *server = new QLocalServer(owner);
    server->setSocketOptions(QLocalServer::AbstractNamespaceOption); // it leaves no file behind
    QObject::connect(server, &QLocalServer::newConnection, [server, call = std::move(comeForward)] {
        delete server->nextPendingConnection(); // nothing is read: the call is the message
        call();
    });
    server->listen(socketOf(QCoreApplication::applicationPid()));
}

void callOtherCopy(qint64 process)
{
    QLocalSocket socket;
    socket.setSocketOptions(QLocalSocket::AbstractNamespaceOption);
    socket.connectToServer(socketOf(process));
    socket.waitForConnected(1000);
}
