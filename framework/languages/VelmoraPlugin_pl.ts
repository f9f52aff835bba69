<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="pl">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Lampa błyskowa</translation></message>
    <message><source>White Balance</source><translation>Balans bieli</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Nasycenie</translation></message>
    <message><source>Sharpening</source><translation>Wyostrzanie</translation></message>
    <message><source>Orientation</source><translation>Orientacja</translation></message>
    <message><source>Orientation:</source><translation>Orientacja:</translation></message>
    <message><source>Camera</source><translation>Aparat</translation></message>
    <message><source>Auto</source><translation>Automatycznie</translation></message>
    <message><source>Off</source><translation>Wyłączona</translation></message>
    <message><source>Red Eye</source><translation>Czerwone oczy</translation></message>
    <message><source>Fill</source><translation>Błysk dopełniający</translation></message>
    <message><source>Sunlight</source><translation>Światło słoneczne</translation></message>
    <message><source>Cloudy</source><translation>Pochmurno</translation></message>
    <message><source>Tungsten</source><translation>Światło żarowe</translation></message>
    <message><source>Fluorescent</source><translation>Świetlówka</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Zdjęcie</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Obrazy</translation></message>
</context>
</TS>
