<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="da">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Blitz</translation></message>
    <message><source>White Balance</source><translation>Hvidbalance</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Mætning</translation></message>
    <message><source>Sharpening</source><translation>Skarphed</translation></message>
    <message><source>Orientation</source><translation>Retning</translation></message>
    <message><source>Orientation:</source><translation>Retning:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Auto</translation></message>
    <message><source>Off</source><translation>Fra</translation></message>
    <message><source>Red Eye</source><translation>Røde øjne</translation></message>
    <message><source>Fill</source><translation>Udfyldning</translation></message>
    <message><source>Sunlight</source><translation>Sollys</translation></message>
    <message><source>Cloudy</source><translation>Overskyet</translation></message>
    <message><source>Tungsten</source><translation>Glødelampe</translation></message>
    <message><source>Fluorescent</source><translation>Lysstofrør</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Tag billede</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Billeder</translation></message>
</context>
</TS>
