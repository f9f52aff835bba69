<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="vi">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Ẩn vị trí</translation></message>
    <message><source>Show Position</source><translation>Hiện vị trí</translation></message>
    <message><source>Off</source><translation>Tắt</translation></message>
    <message><source>On</source><translation>Bật</translation></message>
    <message><source>Autopan</source><translation>Theo vị trí</translation></message>
    <message><source>Navigation</source><translation>Dẫn đường</translation></message>
    <message><source>Compass</source><translation>La bàn</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Loại</translation></message>
    <message><source>Owner</source><translation>Chủ sở hữu</translation></message>
    <message><source>Created</source><translation>Ngày tạo</translation></message>
    <message><source>Last Modified</source><translation>Sửa đổi lần cuối</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>
