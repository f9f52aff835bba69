/*
 * Checks how a portal request ends and which address a portal object gives out. The request tests
 * post to a scripted server and let the event loop run until the signals arrive. The address test
 * sends nothing and only reads the REST address after each change of the portal's properties.
 */
#include "framework/portal/portal_object.h"
#include "framework/portal/portal_request.h"
#include "testing/qt/scripted_server.h"
#include "utility_qt/network_watch.h"

#include <QtTest>

// A portal is known by its class.
class Portal_Town : public QObject {
    Q_OBJECT
};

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
        // Both signals write into one list, so a wrong or additional one spoils the comparison.
        QStringList outcomes;
        connect(&request, &PortalRequest::completed, this, [&] { outcomes += "completed"; });
        connect(&request, &PortalRequest::failed, this,
                [&](const VelmoraError& error) { outcomes += error.message(); });

        request.post(portal.url("/search").toString(), {{"q", "trees"}});
        QTRY_COMPARE(outcomes, QStringList("The portal does not answer"));
        // The same object must work again after a failure, and "{}" must count as success although
        // its map is empty.
        portal.answer("*", {.body = "{}"});
        request.setSilenceLimit(0);
        request.post(portal.url("/search").toString(), {{"q", "trees"}});
        QTRY_COMPARE(outcomes.size(), 2);
        QCOMPARE(outcomes.last(), "completed");
    }

    void aLostQuestionIsAskedAgain() {
        // This setting is static and would outlast the test, so the last line resets it.
        StalledAnswer::setLongestSilence(std::chrono::milliseconds(200));
        Testing::ScriptedServer portal;
        QNetworkAccessManager manager;
        PortalRequest request;
        request.setNetworkAccessManager(&manager);
        QSignalSpy completed(&request, &PortalRequest::completed);
        // The first answer stalls, and the single post must still complete with the second.
        portal.answerInTurn("/search", {{.stall = true}, {.body = "{}"}});
        request.post(portal.url("/search").toString(), {{"q", "trees"}});
        QVERIFY(completed.wait());
        // The repeated request has to carry the parameters again.
        QCOMPARE(portal.requests("/search").back().body, "q=trees");

        // Also one whose answer ends as the machine leaves its network.
        portal.answerInTurn("/search", {{.body = "{}", .stallAfter = 1}, {.body = "{}"}});
        request.post(portal.url("/search").toString(), {{"q", "trees"}});
        // The change has to come while the answer is under way, so the test waits for that state
        // first.
        QTRY_COMPARE(request.readyState(), NetworkRequest::LOADING);
        NetworkWatch::instance().noteChange();
        QVERIFY(completed.wait());
        // What arrived of the first answer must be gone, or this would be "{{}".
        QCOMPARE(request.responseData(), "{}");
        StalledAnswer::setLongestSilence({});
    }

    void aTokenLeavesThisMachineByHttpsOnly() {
        Portal_Town town;
        PortalObject portal;
        portal.setPortal(&town);
        // The class declares no such properties, so these are dynamic ones. The address must
        // follow them although the portal was set before.
        town.setProperty("url", QUrl("http://town.example/maps"));
        QCOMPARE(portal.restUrl(), "http://town.example/maps/sharing/rest");
        town.setProperty("token", "secret");
        QCOMPARE(portal.restUrl(), "https://town.example/maps/sharing/rest");
        // The token is still set, but a loopback address keeps http and its port.
        town.setProperty("url", QUrl("http://127.0.0.1:8080"));
        QCOMPARE(portal.restUrl(), "http://127.0.0.1:8080/sharing/rest");
    }
};

QTEST_GUILESS_MAIN(PortalRequestTest)
#include "tst_portal_request.moc"
