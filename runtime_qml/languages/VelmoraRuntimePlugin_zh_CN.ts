<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="zh_CN">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>隐藏位置</translation></message>
    <message><source>Show Position</source><translation>显示位置</translation></message>
    <message><source>Off</source><translation>关</translation></message>
    <message><source>On</source><translation>开</translation></message>
    <message><source>Autopan</source><translation>跟随位置</translation></message>
    <message><source>Navigation</source><translation>导航</translation></message>
    <message><source>Compass</source><translation>罗盘</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>类型</translation></message>
    <message><source>Owner</source><translation>所有者</translation></message>
    <message><source>Created</source><translation>创建时间</translation></message>
    <message><source>Last Modified</source><translation>上次修改时间</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>米</translation></message>
    <message><source>km</source><translation>千米</translation></message>
</context>
</TS>
