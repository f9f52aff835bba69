<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ro">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Bliț</translation></message>
    <message><source>White Balance</source><translation>Balans de alb</translation></message>
    <message><source>Contrast</source><translation>Contrast</translation></message>
    <message><source>Saturation</source><translation>Saturație</translation></message>
    <message><source>Sharpening</source><translation>Claritate</translation></message>
    <message><source>Orientation</source><translation>Orientare</translation></message>
    <message><source>Orientation:</source><translation>Orientare:</translation></message>
    <message><source>Camera</source><translation>Cameră</translation></message>
    <message><source>Auto</source><translation>Automat</translation></message>
    <message><source>Off</source><translation>Oprit</translation></message>
    <message><source>Red Eye</source><translation>Ochi roșii</translation></message>
    <message><source>Fill</source><translation>Umplere</translation></message>
    <message><source>Sunlight</source><translation>Însorit</translation></message>
    <message><source>Cloudy</source><translation>Înnorat</translation></message>
    <message><source>Tungsten</source><translation>Incandescent</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescent</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Captură</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Imagini</translation></message>
</context>
</TS>
