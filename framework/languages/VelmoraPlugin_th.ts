<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="th">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>แฟลช</translation></message>
    <message><source>White Balance</source><translation>สมดุลแสงขาว</translation></message>
    <message><source>Contrast</source><translation>คอนทราสต์</translation></message>
    <message><source>Saturation</source><translation>ความอิ่มตัวของสี</translation></message>
    <message><source>Sharpening</source><translation>ความคมชัด</translation></message>
    <message><source>Orientation</source><translation>การวางแนว</translation></message>
    <message><source>Orientation:</source><translation>การวางแนว:</translation></message>
    <message><source>Camera</source><translation>กล้อง</translation></message>
    <message><source>Auto</source><translation>อัตโนมัติ</translation></message>
    <message><source>Off</source><translation>ปิด</translation></message>
    <message><source>Red Eye</source><translation>ลดตาแดง</translation></message>
    <message><source>Fill</source><translation>แฟลชลบเงา</translation></message>
    <message><source>Sunlight</source><translation>แสงแดด</translation></message>
    <message><source>Cloudy</source><translation>มีเมฆมาก</translation></message>
    <message><source>Tungsten</source><translation>หลอดไส้</translation></message>
    <message><source>Fluorescent</source><translation>ฟลูออเรสเซนต์</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>ถ่ายภาพ</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>รูปภาพ</translation></message>
</context>
</TS>
