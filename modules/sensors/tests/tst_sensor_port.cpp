/*
 * Checks the port from end to end: bytes are written at the far end of a pseudo-terminal, and what
 * comes out is read from the "seen" property of a QML object. init makes both anew for each test,
 * the terminal first, since the port needs its name. cleanup removes the port before it closes the
 * far end.
 */
#include <QQmlComponent>
#include <QtTest>

#include <fcntl.h>
#include <unistd.h>

// The test holds the far end of a pseudo-terminal, as the sensor.
class SensorPortTest : public QObject {
    Q_OBJECT

    QQmlEngine m_engine;
    std::unique_ptr<QObject> m_port;
    int m_sensor = -1;

    void transmit(const QByteArray& bytes) {
        QCOMPARE(::write(m_sensor, bytes.data(), bytes.size()), bytes.size());
    }
    QStringList seen() const { return m_port->property("seen").toStringList(); }

private slots:
    void init() {
        // Without blocking, so that a test can poll for what the port sends.
        m_sensor = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK);
        QVERIFY(m_sensor >= 0 && grantpt(m_sensor) == 0 && unlockpt(m_sensor) == 0);
        QQmlComponent component(&m_engine, QUrl::fromLocalFile("RecordingPort.qml"));
        QVERIFY2(component.isReady(), qPrintable(component.errorString()));
        m_port.reset(component.createWithInitialProperties({{"portName", ptsname(m_sensor)}}));
        QVERIFY(m_port->property("isConnected").toBool());
    }

    void cleanup() {
        m_port.reset();
        ::close(m_sensor);
    }

    void losesNoSentenceOfAReceiver() {
        const QByteArray burst =
            "$GPGGA,123519,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,*47\r\n"
            "$PGRME,1,2*00\r\nnoise,a,b\r\n$GPXXX,1,2\r\n";
        QStringList expected;
        for (int epoch = 0; epoch < 10; ++epoch) { // at 10 Hz, and cut anywhere
            // Each epoch sends four bursts in two parts. The cut moves from 0 to 63 bytes into the
            // fourth, so it stays within its first sentence of 67 bytes.
            transmit(burst.repeated(3) + burst.left(7 * epoch));
            QTest::qWait(100);
            transmit(burst.mid(7 * epoch));
            // Of the four lines of a burst two are expected: "noise" lacks the "$", and "$GPXXX"
            // has no checksum.
            for (int i = 0; i < 4; ++i)
                expected << "GP|GGA|123519,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,|true"
                         << "P|GRME|1,2|false";
        }
        QTRY_COMPARE(seen(), expected);
    }

    void readsValuesAndWritesLines() {
        m_port->setProperty("dataFormat", "Csv");
        transmit("a; b ;c \r\n");
        QTRY_COMPARE(seen(), QStringList("a| b |c"));
        QMetaObject::invokeMethod(m_port.get(), "sendLine", Q_ARG(QJSValue, "S"));
        QMetaObject::invokeMethod(m_port.get(), "disconnect"); // at once, and still it is sent
        QByteArray command(3, 0);
        // The macro evaluates its condition once more after success. That second read finds
        // nothing, and then the byte already in the buffer makes the condition true.
        QTRY_VERIFY(::read(m_sensor, command.data(), 3) == 3 || command[0] != '\0');
        QCOMPARE(command, "S\r\n");
    }

    void noiseDoesNotPileUpAndUnpluggingCloses() {
        m_port->setProperty("dataFormat", "Text");
        transmit(QByteArray(3000, 'x'));
        // One piece of 2048 characters comes out. The other 952 are fewer than the longest line
        // and wait for more.
        QTRY_COMPARE(seen().size(), 1);
        ::close(std::exchange(m_sensor, -1));
        // The hang-up reaches the port as an error, which closes it. m_sensor is -1 by now, so
        // cleanup does not close a descriptor twice.
        QTRY_VERIFY(!m_port->property("isConnected").toBool());
    }
};

QTEST_GUILESS_MAIN(SensorPortTest)
#include "tst_sensor_port.moc"
