<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="tr">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Flaş</translation></message>
    <message><source>White Balance</source><translation>Beyaz dengesi</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Doygunluk</translation></message>
    <message><source>Sharpening</source><translation>Keskinlik</translation></message>
    <message><source>Orientation</source><translation>Yön</translation></message>
    <message><source>Orientation:</source><translation>Yön:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Otomatik</translation></message>
    <message><source>Off</source><translation>Kapalı</translation></message>
    <message><source>Red Eye</source><translation>Kırmızı göz</translation></message>
    <message><source>Fill</source><translation>Dolgu</translation></message>
    <message><source>Sunlight</source><translation>Güneş ışığı</translation></message>
    <message><source>Cloudy</source><translation>Bulutlu</translation></message>
    <message><source>Tungsten</source><translation>Tungsten</translation></message>
    <message><source>Fluorescent</source><translation>Floresan</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Çekim</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Resimler</translation></message>
</context>
</TS>
