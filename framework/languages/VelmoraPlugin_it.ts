<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="it">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Flash</translation></message>
    <message><source>White Balance</source><translation>Bilanciamento del bianco</translation></message>
    <message><source>Contrast</source><translation>Contrasto</translation></message>
    <message><source>Saturation</source><translation>Saturazione</translation></message>
    <message><source>Sharpening</source><translation>Nitidezza</translation></message>
    <message><source>Orientation</source><translation>Orientamento</translation></message>
    <message><source>Orientation:</source><translation>Orientamento:</translation></message>
    <message><source>Camera</source><translation>Fotocamera</translation></message>
    <message><source>Auto</source><translation>Automatico</translation></message>
    <message><source>Off</source><translation>Spento</translation></message>
    <message><source>Red Eye</source><translation>Occhi rossi</translation></message>
    <message><source>Fill</source><translation>Riempimento</translation></message>
    <message><source>Sunlight</source><translation>Luce solare</translation></message>
    <message><source>Cloudy</source><translation>Nuvoloso</translation></message>
    <message><source>Tungsten</source><translation>Tungsteno</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescente</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Scatto</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Immagini</translation></message>
</context>
</TS>
