<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="th">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>ซ่อนตำแหน่ง</translation></message>
    <message><source>Show Position</source><translation>แสดงตำแหน่ง</translation></message>
    <message><source>Off</source><translation>ปิด</translation></message>
    <message><source>On</source><translation>เปิด</translation></message>
    <message><source>Autopan</source><translation>ติดตามตำแหน่ง</translation></message>
    <message><source>Navigation</source><translation>การนำทาง</translation></message>
    <message><source>Compass</source><translation>เข็มทิศ</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>ประเภท</translation></message>
    <message><source>Owner</source><translation>เจ้าของ</translation></message>
    <message><source>Created</source><translation>สร้างเมื่อ</translation></message>
    <message><source>Last Modified</source><translation>แก้ไขล่าสุด</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>ม.</translation></message>
    <message><source>km</source><translation>กม.</translation></message>
</context>
</TS>
