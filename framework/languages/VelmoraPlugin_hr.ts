<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="hr">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Bljeskalica</translation></message>
    <message><source>White Balance</source><translation>Ravnoteža bijele</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Zasićenost</translation></message>
    <message><source>Sharpening</source><translation>Izoštravanje</translation></message>
    <message><source>Orientation</source><translation>Orijentacija</translation></message>
    <message><source>Orientation:</source><translation>Orijentacija:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Automatski</translation></message>
    <message><source>Off</source><translation>Isključeno</translation></message>
    <message><source>Red Eye</source><translation>Crvene oči</translation></message>
    <message><source>Fill</source><translation>Dosvjetljavanje</translation></message>
    <message><source>Sunlight</source><translation>Sunčano</translation></message>
    <message><source>Cloudy</source><translation>Oblačno</translation></message>
    <message><source>Tungsten</source><translation>Žarulja</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescentno</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Snimanje</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Slike</translation></message>
</context>
</TS>
