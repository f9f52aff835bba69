/*
 * Trims the header fields of a network reply before the reply's own slot gets them. An event
 * filter on the reply picks out the queued call that brings the list and shortens it inside the
 * event.
 */
#include "utility_qt/header_limit.h"

#include <QEvent>
#include <QMetaMethod>
#include <QNetworkReply>
#include <private/qobject_p.h>

namespace {

using Fields = QList<QPair<QByteArray, QByteArray>>;

void shorten(Fields& fields) {
    int count = 0;
    for (int left = HeaderLimit::mostBytes;
         count < std::min(fields.size(), HeaderLimit::mostFields); ++count) {
        // The field that crosses the limit goes too, with all after it: of three with 100000 bytes
        // each, two stay.
        left -= fields[count].first.size() + fields[count].second.size();
        if (left < 0)
            break;
    }
    if (count == fields.size())
        return;
    qWarning("A server's reply has %d header fields. The first %d count.", fields.size(), count);
    fields.erase(fields.begin() + count, fields.end());
}

// Qt's thread for requests hands the header to the reply by a queued call.
class Shortener : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* reply, QEvent* event) override {
        auto* const call =
            event->type() == QEvent::MetaCall ? dynamic_cast<QMetaCallEvent*>(event) : nullptr;
        const QMetaMethod slot = call ? reply->metaObject()->method(call->id()) : QMetaMethod();
        // The cast below relies on this type check. The list is args()[1] because args()[0] is for
        // the return value.
        if (slot.isValid() && slot.name() == "replyDownloadMetaData" &&
            slot.parameterTypes().value(0) == "QList<QPair<QByteArray,QByteArray> >")
            shorten(*static_cast<Fields*>(call->args()[1]));
        // Lets the call go on to the reply.
        return false;
    }
};

} // namespace

void HeaderLimit::apply(QNetworkReply& reply) {
    reply.installEventFilter(new Shortener(&reply));
}
