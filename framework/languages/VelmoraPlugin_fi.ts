<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="fi">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Salama</translation></message>
    <message><source>White Balance</source><translation>Valkotasapaino</translation></message>
    <message><source>Contrast</source><translation>Kontrasti</translation></message>
    <message><source>Saturation</source><translation>Värikylläisyys</translation></message>
    <message><source>Sharpening</source><translation>Terävyys</translation></message>
    <message><source>Orientation</source><translation>Suunta</translation></message>
    <message><source>Orientation:</source><translation>Suunta:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Automaattinen</translation></message>
    <message><source>Off</source><translation>Pois</translation></message>
    <message><source>Red Eye</source><translation>Punasilmäisyys</translation></message>
    <message><source>Fill</source><translation>Täytesalama</translation></message>
    <message><source>Sunlight</source><translation>Auringonvalo</translation></message>
    <message><source>Cloudy</source><translation>Pilvinen</translation></message>
    <message><source>Tungsten</source><translation>Hehkulamppu</translation></message>
    <message><source>Fluorescent</source><translation>Loistelamppu</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Ota kuva</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Kuvat</translation></message>
</context>
</TS>
