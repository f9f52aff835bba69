<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="zh_HK">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>隱藏位置</translation></message>
    <message><source>Show Position</source><translation>顯示位置</translation></message>
    <message><source>Off</source><translation>關</translation></message>
    <message><source>On</source><translation>開</translation></message>
    <message><source>Autopan</source><translation>跟隨位置</translation></message>
    <message><source>Navigation</source><translation>導航</translation></message>
    <message><source>Compass</source><translation>指南針</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>類型</translation></message>
    <message><source>Owner</source><translation>擁有者</translation></message>
    <message><source>Created</source><translation>建立日期</translation></message>
    <message><source>Last Modified</source><translation>上次修改日期</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>米</translation></message>
    <message><source>km</source><translation>公里</translation></message>
</context>
</TS>
