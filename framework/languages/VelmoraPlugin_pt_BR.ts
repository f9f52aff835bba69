<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="pt_BR">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Flash</translation></message>
    <message><source>White Balance</source><translation>Balanço de branco</translation></message>
    <message><source>Contrast</source><translation>Contraste</translation></message>
    <message><source>Saturation</source><translation>Saturação</translation></message>
    <message><source>Sharpening</source><translation>Nitidez</translation></message>
    <message><source>Orientation</source><translation>Orientação</translation></message>
    <message><source>Orientation:</source><translation>Orientação:</translation></message>
    <message><source>Camera</source><translation>Câmera</translation></message>
    <message><source>Auto</source><translation>Automático</translation></message>
    <message><source>Off</source><translation>Desligado</translation></message>
    <message><source>Red Eye</source><translation>Olhos vermelhos</translation></message>
    <message><source>Fill</source><translation>Preenchimento</translation></message>
    <message><source>Sunlight</source><translation>Luz solar</translation></message>
    <message><source>Cloudy</source><translation>Nublado</translation></message>
    <message><source>Tungsten</source><translation>Tungstênio</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescente</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Captura</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Imagens</translation></message>
</context>
</TS>
