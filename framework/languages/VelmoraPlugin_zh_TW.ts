<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="zh_TW">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>閃光燈</translation></message>
    <message><source>White Balance</source><translation>白平衡</translation></message>
    <message><source>Contrast</source><translation>對比</translation></message>
    <message><source>Saturation</source><translation>飽和度</translation></message>
    <message><source>Sharpening</source><translation>銳利化</translation></message>
    <message><source>Orientation</source><translation>方向</translation></message>
    <message><source>Orientation:</source><translation>方向:</translation></message>
    <message><source>Camera</source><translation>相機</translation></message>
    <message><source>Auto</source><translation>自動</translation></message>
    <message><source>Off</source><translation>關閉</translation></message>
    <message><source>Red Eye</source><translation>防紅眼</translation></message>
    <message><source>Fill</source><translation>補光</translation></message>
    <message><source>Sunlight</source><translation>日光</translation></message>
    <message><source>Cloudy</source><translation>陰天</translation></message>
    <message><source>Tungsten</source><translation>鎢絲燈</translation></message>
    <message><source>Fluorescent</source><translation>螢光燈</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>拍照</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>影像</translation></message>
</context>
</TS>
