<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="cs">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Blesk</translation></message>
    <message><source>White Balance</source><translation>Vyvážení bílé</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Sytost</translation></message>
    <message><source>Sharpening</source><translation>Doostření</translation></message>
    <message><source>Orientation</source><translation>Orientace</translation></message>
    <message><source>Orientation:</source><translation>Orientace:</translation></message>
    <message><source>Camera</source><translation>Fotoaparát</translation></message>
    <message><source>Auto</source><translation>Automaticky</translation></message>
    <message><source>Off</source><translation>Vypnuto</translation></message>
    <message><source>Red Eye</source><translation>Červené oči</translation></message>
    <message><source>Fill</source><translation>Doplňkový blesk</translation></message>
    <message><source>Sunlight</source><translation>Sluneční světlo</translation></message>
    <message><source>Cloudy</source><translation>Zataženo</translation></message>
    <message><source>Tungsten</source><translation>Žárovka</translation></message>
    <message><source>Fluorescent</source><translation>Zářivka</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Snímek</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Obrázky</translation></message>
</context>
</TS>
