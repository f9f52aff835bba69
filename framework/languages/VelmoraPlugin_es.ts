<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="es">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Flash</translation></message>
    <message><source>White Balance</source><translation>Balance de blancos</translation></message>
    <message><source>Contrast</source><translation>Contraste</translation></message>
    <message><source>Saturation</source><translation>Saturación</translation></message>
    <message><source>Sharpening</source><translation>Nitidez</translation></message>
    <message><source>Orientation</source><translation>Orientación</translation></message>
    <message><source>Orientation:</source><translation>Orientación:</translation></message>
    <message><source>Camera</source><translation>Cámara</translation></message>
    <message><source>Auto</source><translation>Automático</translation></message>
    <message><source>Off</source><translation>Desactivado</translation></message>
    <message><source>Red Eye</source><translation>Ojos rojos</translation></message>
    <message><source>Fill</source><translation>Relleno</translation></message>
    <message><source>Sunlight</source><translation>Luz solar</translation></message>
    <message><source>Cloudy</source><translation>Nublado</translation></message>
    <message><source>Tungsten</source><translation>Tungsteno</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescente</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Captura</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Imágenes</translation></message>
</context>
</TS>
