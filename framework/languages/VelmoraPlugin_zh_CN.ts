<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="zh_CN">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>闪光灯</translation></message>
    <message><source>White Balance</source><translation>白平衡</translation></message>
    <message><source>Contrast</source><translation>对比度</translation></message>
    <message><source>Saturation</source><translation>饱和度</translation></message>
    <message><source>Sharpening</source><translation>锐化</translation></message>
    <message><source>Orientation</source><translation>方向</translation></message>
    <message><source>Orientation:</source><translation>方向:</translation></message>
    <message><source>Camera</source><translation>相机</translation></message>
    <message><source>Auto</source><translation>自动</translation></message>
    <message><source>Off</source><translation>关闭</translation></message>
    <message><source>Red Eye</source><translation>防红眼</translation></message>
    <message><source>Fill</source><translation>补光</translation></message>
    <message><source>Sunlight</source><translation>日光</translation></message>
    <message><source>Cloudy</source><translation>阴天</translation></message>
    <message><source>Tungsten</source><translation>钨丝灯</translation></message>
    <message><source>Fluorescent</source><translation>荧光灯</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>拍照</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>图像</translation></message>
</context>
</TS>
