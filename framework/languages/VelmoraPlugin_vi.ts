<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="vi">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Đèn flash</translation></message>
    <message><source>White Balance</source><translation>Cân bằng trắng</translation></message>
    <message><source>Contrast</source><translation>Độ tương phản</translation></message>
    <message><source>Saturation</source><translation>Độ bão hòa</translation></message>
    <message><source>Sharpening</source><translation>Độ sắc nét</translation></message>
    <message><source>Orientation</source><translation>Hướng</translation></message>
    <message><source>Orientation:</source><translation>Hướng:</translation></message>
    <message><source>Camera</source><translation>Máy ảnh</translation></message>
    <message><source>Auto</source><translation>Tự động</translation></message>
    <message><source>Off</source><translation>Tắt</translation></message>
    <message><source>Red Eye</source><translation>Mắt đỏ</translation></message>
    <message><source>Fill</source><translation>Bù sáng</translation></message>
    <message><source>Sunlight</source><translation>Ánh nắng</translation></message>
    <message><source>Cloudy</source><translation>Nhiều mây</translation></message>
    <message><source>Tungsten</source><translation>Đèn sợi đốt</translation></message>
    <message><source>Fluorescent</source><translation>Đèn huỳnh quang</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Chụp ảnh</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Hình ảnh</translation></message>
</context>
</TS>
