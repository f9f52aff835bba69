<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="nb_NO">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Blits</translation></message>
    <message><source>White Balance</source><translation>Hvitbalanse</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Metning</translation></message>
    <message><source>Sharpening</source><translation>Skarphet</translation></message>
    <message><source>Orientation</source><translation>Retning</translation></message>
    <message><source>Orientation:</source><translation>Retning:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Auto</translation></message>
    <message><source>Off</source><translation>Av</translation></message>
    <message><source>Red Eye</source><translation>Røde øyne</translation></message>
    <message><source>Fill</source><translation>Utfylling</translation></message>
    <message><source>Sunlight</source><translation>Sollys</translation></message>
    <message><source>Cloudy</source><translation>Overskyet</translation></message>
    <message><source>Tungsten</source><translation>Glødelampe</translation></message>
    <message><source>Fluorescent</source><translation>Lysrør</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Ta bilde</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Bilder</translation></message>
</context>
</TS>
