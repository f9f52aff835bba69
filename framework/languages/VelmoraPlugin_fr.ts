<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="fr">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Flash</translation></message>
    <message><source>White Balance</source><translation>Balance des blancs</translation></message>
    <message><source>Contrast</source><translation>Contraste</translation></message>
    <message><source>Saturation</source><translation>Saturation</translation></message>
    <message><source>Sharpening</source><translation>Netteté</translation></message>
    <message><source>Orientation</source><translation>Orientation</translation></message>
    <message><source>Orientation:</source><translation>Orientation:</translation></message>
    <message><source>Camera</source><translation>Appareil photo</translation></message>
    <message><source>Auto</source><translation>Auto</translation></message>
    <message><source>Off</source><translation>Désactivé</translation></message>
    <message><source>Red Eye</source><translation>Yeux rouges</translation></message>
    <message><source>Fill</source><translation>Flash d'appoint</translation></message>
    <message><source>Sunlight</source><translation>Ensoleillé</translation></message>
    <message><source>Cloudy</source><translation>Nuageux</translation></message>
    <message><source>Tungsten</source><translation>Tungstène</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescent</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Prise de vue</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Images</translation></message>
</context>
</TS>
