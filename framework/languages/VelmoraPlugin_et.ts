<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="et">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Välk</translation></message>
    <message><source>White Balance</source><translation>Valge tasakaal</translation></message>
    <message><source>Contrast</source><translation>Kontrastsus</translation></message>
    <message><source>Saturation</source><translation>Küllastus</translation></message>
    <message><source>Sharpening</source><translation>Teravus</translation></message>
    <message><source>Orientation</source><translation>Suund</translation></message>
    <message><source>Orientation:</source><translation>Suund:</translation></message>
    <message><source>Camera</source><translation>Kaamera</translation></message>
    <message><source>Auto</source><translation>Automaatne</translation></message>
    <message><source>Off</source><translation>Väljas</translation></message>
    <message><source>Red Eye</source><translation>Punasilmsus</translation></message>
    <message><source>Fill</source><translation>Täitevälk</translation></message>
    <message><source>Sunlight</source><translation>Päikesevalgus</translation></message>
    <message><source>Cloudy</source><translation>Pilves</translation></message>
    <message><source>Tungsten</source><translation>Hõõglamp</translation></message>
    <message><source>Fluorescent</source><translation>Luminofoorlamp</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Pildistamine</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Pildid</translation></message>
</context>
</TS>
