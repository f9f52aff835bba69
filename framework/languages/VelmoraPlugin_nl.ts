<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="nl">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Flitser</translation></message>
    <message><source>White Balance</source><translation>Witbalans</translation></message>
    <message><source>Contrast</source><translation>Contrast</translation></message>
    <message><source>Saturation</source><translation>Verzadiging</translation></message>
    <message><source>Sharpening</source><translation>Scherpte</translation></message>
    <message><source>Orientation</source><translation>Oriëntatie</translation></message>
    <message><source>Orientation:</source><translation>Oriëntatie:</translation></message>
    <message><source>Camera</source><translation>Camera</translation></message>
    <message><source>Auto</source><translation>Automatisch</translation></message>
    <message><source>Off</source><translation>Uit</translation></message>
    <message><source>Red Eye</source><translation>Rode ogen</translation></message>
    <message><source>Fill</source><translation>Invulflits</translation></message>
    <message><source>Sunlight</source><translation>Zonlicht</translation></message>
    <message><source>Cloudy</source><translation>Bewolkt</translation></message>
    <message><source>Tungsten</source><translation>Gloeilamp</translation></message>
    <message><source>Fluorescent</source><translation>Tl-licht</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Opname</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Afbeeldingen</translation></message>
</context>
</TS>
