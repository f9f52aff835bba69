/*
 * Cuts what a serial port receives into lines and hands each over in the form that the data format
 * asks for. Arriving bytes only start m_reception, whose work is receiveNext: it takes one line
 * from m_lines and passes it to parseCsv, to parseNmea or straight to textReceived. disconnect and
 * onError both close through closePort, which keeps the whole lines that have come; disconnect
 * then drops these too. Since connect and disconnect hide the functions of QObject, signals are
 * connected here with the QObject:: prefix.
 */
#include "modules/sensors/sensor_port.h"

#include "utility_qt/string_utility.h"

#include <QDebug>
#include <QSerialPortInfo>

namespace {

// The exclusive or of what stands between "$" and "*", against the two capital digits after that.
bool hasValidChecksum(const QString& sentence) {
    // For "$PGRME,1,2*00" the star is at 10, so the nine characters "PGRME,1,2" are combined. They
    // give 4E, and the sentence counts as invalid. parseNmea has made sure that there is a star.
    const int star = sentence.indexOf('*');
    int sum = 0;
    for (const QChar character : sentence.midRef(1, star - 1))
        sum ^= character.unicode();
    return sentence.midRef(star + 1, 2) == QString::asprintf("%02X", sum);
}

} // namespace

SensorPort::SensorPort(QObject* parent) : QSerialPort(parent) {
    QSerialPort::setBaudRate(Baud9600);
    setFlowControl(HardwareControl);
    QT_WARNING_PUSH
    QT_WARNING_DISABLE_DEPRECATED // it has no successor
    setSettingsRestoredOnClose(false);
    QT_WARNING_POP
    QObject::connect(this, &QIODevice::readyRead, this, [this] { m_reception.start(); });
    setReadBufferSize(1 << 20); // a sensor that sends more has to wait
    // Slots run in the order of their connection: errorChanged is heard before onError closes the
    // port and connectionStateChanged follows.
    QObject::connect(this, &QSerialPort::errorOccurred, this, &SensorPort::errorChanged);
    QObject::connect(this, &QSerialPort::errorOccurred, this, &SensorPort::onError);
}

SensorPort::~SensorPort() {
    // This is the port's own disconnect, which needs the members. The next line cuts the
    // connections to itself, as the base destructor may still emit when m_reception is gone.
    disconnect();
    QObject::disconnect(this, nullptr, this, nullptr);
}

void SensorPort::setDataFormat(DataFormat format) {
    m_dataFormat = format;
    emit dataFormatChanged(format);
}

void SensorPort::setPortName(const QString& name) {
    if (name == portName())
        return;
    QSerialPort::setPortName(name);
    emit portNameChanged();
}

void SensorPort::setBaudRate(int rate) {
    QSerialPort::setBaudRate(rate);
    // Tells the rate that the port has now, which is still the old one if an open port has refused
    // the new one.
    emit baudRateChanged(baudRate());
}

void SensorPort::setCsvSeparator(const QString& separator) {
    // Of a longer text only the first character counts, and an empty one changes nothing. The
    // signal comes all the same, with the separator in use.
    if (!separator.isEmpty())
        m_csvSeparator = separator.front();
    emit csvSeparatorChanged(m_csvSeparator);
}

void SensorPort::setEndOfLine(const QString& text) {
    m_endOfLine = text.toLocal8Bit();
    emit endOfLineChanged(endOfLine());
}

void SensorPort::connect() {
    qDebug() << "SensorPort:" << portName();
    if (isOpen()) // opening it again would be an error, and so close it
        return;
    if (!open(ReadWrite)) {
        qDebug() << "SensorPort:open() Error:" << errorString();
        return;
    }
    clear();
    // An error while clearing runs onError at once, which closes the port. Going on would then
    // announce a connection that has ended.
    if (!isOpen())
        return;
    qDebug() << "BaudRate:" << baudRate() << "DataBits:" << dataBits() << "StopBits:" << stopBits()
             << "Parity:" << parity() << "FlowControl:" << flowControl();
    emit baudRateChanged(baudRate());
    emit connectionStateChanged(true);
}

void SensorPort::disconnect() {
    if (bytesToWrite() > 0)
        flush(); // closing drops what has not been handed to the system
    closePort();
    // Also drops lines that an earlier error has left, when closePort finds the port closed and
    // does nothing.
    m_lines.clear();
}

void SensorPort::closePort() {
    if (!isOpen())
        return;
    qDebug() << "SensorPort::Closing";
    // Must come before close, which discards the unread bytes. The unfinished line goes, or its
    // beginning would be joined to the first line after the next opening.
    m_lines.append(readAll());
    m_lines.dropUnfinishedLine();
    close();
    qDebug() << "SensorPort::Closed";
    emit connectionStateChanged(false);
}

void SensorPort::onError(SerialPortError error) {
    // The signal also comes with NoError, when the error is reset, and that must not close a
    // working port.
    if (error == NoError)
        return;
    qDebug() << "SensorPort::Error" << error;
    closePort();
}

bool SensorPort::receiveNext() {
    // Latin-1 makes one character of each byte, so the checksum is taken over the bytes as they
    // came.
    const QString line = QString::fromLatin1(m_lines.next(*this));
    if (line.isEmpty())
        return false;
    if (m_dataFormat == Csv)
        parseCsv(line);
    else if (m_dataFormat == Nmea)
        parseNmea(line);
    else
        emit textReceived(line);
    return true;
}

void SensorPort::parseCsv(const QString& line) {
    QStringList values = line.split(m_csvSeparator);
    // Only the line end has to go, so spaces within the line stay: with ";" as separator "a; b ;c
    // \r\n" gives "a", " b " and "c".
    values.last() = values.last().trimmed();
    emit csvReceived(values);
}

void SensorPort::parseNmea(const QString& line) {
    QStringList fields = line.split(',');
    const QString address = fields.takeFirst();
    if (fields.size() < 2 || !address.startsWith('$') || address.size() <= 2 ||
        fields.last().count('*') != 1)
        return;
    // Cuts off the star, the checksum and the line end: "2*00\r\n" becomes "2". The checksum is
    // then taken from the untouched line, and a wrong one is reported, not held back.
    fields.last() = fields.last().section('*', 0, 0);
    // "$PGRME" gives "P" and "GRME", "$GPGGA" gives "GP" and "GGA". The check of the size above
    // guarantees that address[1] exists.
    const int talkerSize = address[1] == 'P' ? 1 : 2;
    emit nmeaReceived(address.mid(1, talkerSize), address.mid(1 + talkerSize), fields,
                      hasValidChecksum(line));
}

void SensorPort::send(const QJSValue& data) {
    if (const std::optional<QString> text = StringUtility::givenText(data))
        write(text->toLocal8Bit());
}

void SensorPort::sendLine(const QJSValue& line) {
    if (const std::optional<QString> text = StringUtility::givenText(line))
        write(text->toLocal8Bit() + m_endOfLine);
}

QVariantList SensorPort::availablePorts() const {
    QVariantList ports;
    // An identifier that a port lacks is an empty QVariant, so that a script can tell it from the
    // number 0.
    for (const QSerialPortInfo& port : QSerialPortInfo::availablePorts())
        ports += QVariantMap{
            {"portName", port.portName()},
            {"description", port.description()},
            {"manufacturer", port.manufacturer()},
            {"systemLocation", port.systemLocation()},
            {"vendorIdentifier", port.hasVendorIdentifier() ? port.vendorIdentifier() : QVariant()},
            {"productIdentifier",
             port.hasProductIdentifier() ? port.productIdentifier() : QVariant()}};
    return ports;
}
