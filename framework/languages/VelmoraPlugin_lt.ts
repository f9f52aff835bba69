<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="lt">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Blykstė</translation></message>
    <message><source>White Balance</source><translation>Baltos spalvos balansas</translation></message>
    <message><source>Contrast</source><translation>Kontrastas</translation></message>
    <message><source>Saturation</source><translation>Sodrumas</translation></message>
    <message><source>Sharpening</source><translation>Ryškumas</translation></message>
    <message><source>Orientation</source><translation>Orientacija</translation></message>
    <message><source>Orientation:</source><translation>Orientacija:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Automatinis</translation></message>
    <message><source>Off</source><translation>Išjungta</translation></message>
    <message><source>Red Eye</source><translation>Raudonos akys</translation></message>
    <message><source>Fill</source><translation>Užpildanti</translation></message>
    <message><source>Sunlight</source><translation>Saulės šviesa</translation></message>
    <message><source>Cloudy</source><translation>Debesuota</translation></message>
    <message><source>Tungsten</source><translation>Kaitrinė lempa</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescencinė lempa</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Fotografavimas</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Vaizdai</translation></message>
</context>
</TS>
