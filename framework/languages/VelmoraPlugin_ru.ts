<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ru">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Вспышка</translation></message>
    <message><source>White Balance</source><translation>Баланс белого</translation></message>
    <message><source>Contrast</source><translation>Контраст</translation></message>
    <message><source>Saturation</source><translation>Насыщенность</translation></message>
    <message><source>Sharpening</source><translation>Резкость</translation></message>
    <message><source>Orientation</source><translation>Ориентация</translation></message>
    <message><source>Orientation:</source><translation>Ориентация:</translation></message>
    <message><source>Camera</source><translation>Камера</translation></message>
    <message><source>Auto</source><translation>Авто</translation></message>
    <message><source>Off</source><translation>Выкл.</translation></message>
    <message><source>Red Eye</source><translation>Красные глаза</translation></message>
    <message><source>Fill</source><translation>Заполняющая</translation></message>
    <message><source>Sunlight</source><translation>Солнечно</translation></message>
    <message><source>Cloudy</source><translation>Облачно</translation></message>
    <message><source>Tungsten</source><translation>Лампа накаливания</translation></message>
    <message><source>Fluorescent</source><translation>Люминесцентная лампа</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Съёмка</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Изображения</translation></message>
</context>
</TS>
