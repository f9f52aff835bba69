<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ru">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Скрыть положение</translation></message>
    <message><source>Show Position</source><translation>Показать положение</translation></message>
    <message><source>Off</source><translation>Выкл.</translation></message>
    <message><source>On</source><translation>Вкл.</translation></message>
    <message><source>Autopan</source><translation>Следовать за положением</translation></message>
    <message><source>Navigation</source><translation>Навигация</translation></message>
    <message><source>Compass</source><translation>Компас</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Тип</translation></message>
    <message><source>Owner</source><translation>Владелец</translation></message>
    <message><source>Created</source><translation>Создано</translation></message>
    <message><source>Last Modified</source><translation>Последнее изменение</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>м</translation></message>
    <message><source>km</source><translation>км</translation></message>
</context>
</TS>
