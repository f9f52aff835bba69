#pragma once

#include <QSerialPort>
#include <QVariantList>

// A serial port (8N1, hardware flow control) that hands over each line of a sensor as Latin-1 text,
// as comma-separated values, or as an NMEA 0183 sentence. An error closes it.
class SensorPort : public QSerialPort {
    Q_OBJECT
    Q_PROPERTY(DataFormat dataFormat READ dataFormat WRITE setDataFormat NOTIFY dataFormatChanged)
    Q_PROPERTY(QString portName READ portName WRITE setPortName)
    Q_PROPERTY(int baudRate READ baudRate WRITE setBaudRate NOTIFY baudRateChanged)
    Q_PROPERTY(bool isConnected READ isOpen NOTIFY connectionStateChanged)
    // One character; QML cannot declare a QChar.
    Q_PROPERTY(
        QString csvSeparator READ csvSeparator WRITE setCsvSeparator NOTIFY csvSeparatorChanged)
    // What sendLine appends. A line that is read always ends in a line feed.
    Q_PROPERTY(QString endOfLine READ endOfLine WRITE setEndOfLine NOTIFY endOfLineChanged)
    Q_PROPERTY(QSerialPort::SerialPortError error READ error)
    Q_PROPERTY(QString errorString READ errorString)

public:
    enum DataFormat { Text, Csv, Nmea };
    Q_ENUM(DataFormat)

    explicit SensorPort(QObject* parent = nullptr);
    ~SensorPort() override;

    DataFormat dataFormat() const { return m_dataFormat; }
    void setDataFormat(DataFormat format);
    int baudRate() const { return QSerialPort::baudRate(); }
    void setBaudRate(int rate);
    QString csvSeparator() const { return m_csvSeparator; }
    void setCsvSeparator(const QString& separator);
    QString endOfLine() const { return QString::fromLatin1(m_endOfLine); }
    void setEndOfLine(const QString& endOfLine);

    // Blocks while the device opens.
    Q_INVOKABLE void connect();
    Q_INVOKABLE void disconnect();
    Q_INVOKABLE void send(const QString& data);
    Q_INVOKABLE void sendLine(const QString& line);
    Q_INVOKABLE QVariantList availablePorts() const;

signals:
    void dataFormatChanged(SensorPort::DataFormat dataFormat);
    void baudRateChanged(int baudRate);
    void connectionStateChanged(bool isConnected);
    void csvSeparatorChanged(const QString& separator);
    void endOfLineChanged(const QString& endOfLine);
    void textReceived(const QString& text);
    void csvReceived(const QStringList& csv);
    // The talker of a proprietary sentence is "P". A line that is no sentence is dropped.
    void nmeaReceived(const QString& talker, const QString& type, const QStringList& fields,
                      bool checksumValid);

private:
    void closePort();
    void onReadyRead();
    void onError(SerialPortError error);
    void parseCsv(const QString& line);
    void parseNmea(const QString& line);

    DataFormat m_dataFormat = Text;
    QChar m_csvSeparator = ',';
    QByteArray m_endOfLine = "\r\n";
};
