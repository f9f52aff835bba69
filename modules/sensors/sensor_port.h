#pragma once

#include "utility_qt/line_buffer.h"
#include "utility_qt/paced_work.h"

#include <QJSValue>
#include <QSerialPort>
#include <QVariantList>

// A serial port (8N1, hardware flow control) that hands over each line of a sensor as Latin-1 text,
// as comma-separated values, or as an NMEA 0183 sentence. An error closes it.
class SensorPort : public QSerialPort {
    Q_OBJECT
    // Which signal brings the lines: `textReceived`, `csvReceived` or `nmeaReceived`.
    Q_PROPERTY(DataFormat dataFormat READ dataFormat WRITE setDataFormat NOTIFY dataFormatChanged)
    // One from `availablePorts`, such as "ttyUSB0", or the path of a device.
    Q_PROPERTY(QString portName READ portName WRITE setPortName NOTIFY portNameChanged)
    // In bits per second; at first 9600.
    Q_PROPERTY(int baudRate READ baudRate WRITE setBaudRate NOTIFY baudRateChanged)
    // Whether the port is open. It says nothing of a sensor at the other end.
    Q_PROPERTY(bool isConnected READ isOpen NOTIFY connectionStateChanged)
    // One character, at first ",".
    Q_PROPERTY(
        QString csvSeparator READ csvSeparator WRITE setCsvSeparator NOTIFY csvSeparatorChanged)
    // What `sendLine` adds, at first "\r\n". A line that is read always ends in a line feed.
    Q_PROPERTY(QString endOfLine READ endOfLine WRITE setEndOfLine NOTIFY endOfLineChanged)
    // What failed last, as a number; 0 for nothing.
    Q_PROPERTY(QSerialPort::SerialPortError error READ error NOTIFY errorChanged)
    // What failed last, in words; "Unknown error" also when nothing did.
    Q_PROPERTY(QString errorString READ errorString NOTIFY errorChanged)

public:
    enum DataFormat { Text, Csv, Nmea };
    Q_ENUM(DataFormat)

    explicit SensorPort(QObject* parent = nullptr);
    ~SensorPort() override;

    DataFormat dataFormat() const { return m_dataFormat; }
    void setDataFormat(DataFormat format);
    int baudRate() const { return QSerialPort::baudRate(); }
    void setPortName(const QString& name);
    void setBaudRate(int rate);
    QString csvSeparator() const { return m_csvSeparator; }
    void setCsvSeparator(const QString& separator);
    QString endOfLine() const { return QString::fromLatin1(m_endOfLine); }
    void setEndOfLine(const QString& endOfLine);

    // Opens the port, and blocks meanwhile. `connectionStateChanged` tells of success,
    // `errorString` of a failure.
    Q_INVOKABLE void connect();
    // Sends what is still to be sent, and closes the port.
    Q_INVOKABLE void disconnect();
    // Sends the text as it is. An object sends nothing.
    Q_INVOKABLE void send(const QJSValue& data);
    // Sends the text and `endOfLine`.
    Q_INVOKABLE void sendLine(const QJSValue& line);
    // The machine's serial ports: objects with "portName", "description", "manufacturer",
    // "systemLocation", "vendorIdentifier" and "productIdentifier".
    Q_INVOKABLE QVariantList availablePorts() const;

signals:
    void dataFormatChanged(SensorPort::DataFormat dataFormat);
    void portNameChanged();
    void errorChanged();
    void baudRateChanged(int baudRate);
    // The port was opened or closed, perhaps by an error.
    void connectionStateChanged(bool isConnected);
    void csvSeparatorChanged(const QString& separator);
    void endOfLineChanged(const QString& endOfLine);
    // A line, with its line feed.
    void textReceived(const QString& text);
    // The values of a line, as texts.
    void csvReceived(const QStringList& csv);
    // The talker of a proprietary sentence is "P". Only lines that begin with "$" and have two
    // fields or more and a checksum come so. For others, such as those of AIS, read the port as
    // `Text`.
    void nmeaReceived(const QString& talker, const QString& type, const QStringList& fields,
                      bool checksumValid);

private:
    void closePort();
    bool receiveNext();
    void onError(SerialPortError error);
    void parseCsv(const QString& line);
    void parseNmea(const QString& line);

    DataFormat m_dataFormat = Text;
    QChar m_csvSeparator = ',';
    QByteArray m_endOfLine = "\r\n";
    // At a wrong baud rate no line end may ever come: such noise goes in pieces of the longest
    // line.
    LineBuffer m_lines{2048};
    PacedWork m_reception{[this] { return receiveNext(); }};
};
