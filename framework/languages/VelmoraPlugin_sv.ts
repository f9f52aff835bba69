<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="sv">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Blixt</translation></message>
    <message><source>White Balance</source><translation>Vitbalans</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Mättnad</translation></message>
    <message><source>Sharpening</source><translation>Skärpa</translation></message>
    <message><source>Orientation</source><translation>Orientering</translation></message>
    <message><source>Orientation:</source><translation>Orientering:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Auto</translation></message>
    <message><source>Off</source><translation>Av</translation></message>
    <message><source>Red Eye</source><translation>Röda ögon</translation></message>
    <message><source>Fill</source><translation>Upplättning</translation></message>
    <message><source>Sunlight</source><translation>Solljus</translation></message>
    <message><source>Cloudy</source><translation>Molnigt</translation></message>
    <message><source>Tungsten</source><translation>Glödlampa</translation></message>
    <message><source>Fluorescent</source><translation>Lysrör</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Ta bild</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Bilder</translation></message>
</context>
</TS>
