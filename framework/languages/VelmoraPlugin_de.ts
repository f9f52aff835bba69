<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="de">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Blitz</translation></message>
    <message><source>White Balance</source><translation>Weißabgleich</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Sättigung</translation></message>
    <message><source>Sharpening</source><translation>Schärfe</translation></message>
    <message><source>Orientation</source><translation>Ausrichtung</translation></message>
    <message><source>Orientation:</source><translation>Ausrichtung:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Automatisch</translation></message>
    <message><source>Off</source><translation>Aus</translation></message>
    <message><source>Red Eye</source><translation>Rote Augen</translation></message>
    <message><source>Fill</source><translation>Aufhellblitz</translation></message>
    <message><source>Sunlight</source><translation>Sonnenlicht</translation></message>
    <message><source>Cloudy</source><translation>Bewölkt</translation></message>
    <message><source>Tungsten</source><translation>Glühlampe</translation></message>
    <message><source>Fluorescent</source><translation>Leuchtstofflampe</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Aufnahme</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Bilder</translation></message>
</context>
</TS>
