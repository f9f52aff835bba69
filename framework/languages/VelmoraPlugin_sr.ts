<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="sr">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Блиц</translation></message>
    <message><source>White Balance</source><translation>Баланс беле</translation></message>
    <message><source>Contrast</source><translation>Контраст</translation></message>
    <message><source>Saturation</source><translation>Засићеност</translation></message>
    <message><source>Sharpening</source><translation>Изоштравање</translation></message>
    <message><source>Orientation</source><translation>Оријентација</translation></message>
    <message><source>Orientation:</source><translation>Оријентација:</translation></message>
    <message><source>Camera</source><translation>Камера</translation></message>
    <message><source>Auto</source><translation>Аутоматски</translation></message>
    <message><source>Off</source><translation>Искључено</translation></message>
    <message><source>Red Eye</source><translation>Црвене очи</translation></message>
    <message><source>Fill</source><translation>Допунски блиц</translation></message>
    <message><source>Sunlight</source><translation>Сунчано</translation></message>
    <message><source>Cloudy</source><translation>Облачно</translation></message>
    <message><source>Tungsten</source><translation>Сијалица</translation></message>
    <message><source>Fluorescent</source><translation>Флуоресцентно</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Снимање</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Слике</translation></message>
</context>
</TS>
