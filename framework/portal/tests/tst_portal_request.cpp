#include "framework/portal/portal_request.h"
#include "testing/qt/scripted_server.h"

#include <QtTest>

class PortalRequestTest : public QObject {
    Q_OBJECT

private slots:
    void aSilentPortalFailsTheRequest() {
        Testing::ScriptedServer portal;
        portal.answer("*", {.stall = true});
        QNetworkAccessManager manager;
        PortalRequest request;
        request.setNetworkAccessManager(&manager);
        request.setSilenceLimit(100);
        QStringList outcomes;
        connect(&request, &PortalRequest::completed, this, [&] { outcomes += "completed"; });
        connect(&request, &PortalRequest::failed, this,
                [&](const VelmoraError& error) { outcomes += error.message(); });

        request.post(portal.url("/search").toString(), {{"q", "trees"}});
        QTRY_COMPARE(outcomes, QStringList("The portal does not answer"));
        portal.answer("*", {.body = "{}"});
        request.setSilenceLimit(0);
        request.post(portal.url("/search").toString(), {{"q", "trees"}});
        QTRY_COMPARE(outcomes.size(), 2);
        QCOMPARE(outcomes.last(), "completed");
    }
};

QTEST_GUILESS_MAIN(PortalRequestTest)
#include "tst_portal_request.moc"
