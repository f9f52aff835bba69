<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="lv">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Zibspuldze</translation></message>
    <message><source>White Balance</source><translation>Baltā balanss</translation></message>
    <message><source>Contrast</source><translation>Kontrasts</translation></message>
    <message><source>Saturation</source><translation>Piesātinājums</translation></message>
    <message><source>Sharpening</source><translation>Asums</translation></message>
    <message><source>Orientation</source><translation>Orientācija</translation></message>
    <message><source>Orientation:</source><translation>Orientācija:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Automātiski</translation></message>
    <message><source>Off</source><translation>Izslēgta</translation></message>
    <message><source>Red Eye</source><translation>Sarkanās acis</translation></message>
    <message><source>Fill</source><translation>Aizpildošā</translation></message>
    <message><source>Sunlight</source><translation>Saules gaisma</translation></message>
    <message><source>Cloudy</source><translation>Mākoņains</translation></message>
    <message><source>Tungsten</source><translation>Kvēlspuldze</translation></message>
    <message><source>Fluorescent</source><translation>Luminiscējošā spuldze</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Uzņemšana</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Attēli</translation></message>
</context>
</TS>
