<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ja">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>フラッシュ</translation></message>
    <message><source>White Balance</source><translation>ホワイトバランス</translation></message>
    <message><source>Contrast</source><translation>コントラスト</translation></message>
    <message><source>Saturation</source><translation>彩度</translation></message>
    <message><source>Sharpening</source><translation>シャープネス</translation></message>
    <message><source>Orientation</source><translation>向き</translation></message>
    <message><source>Orientation:</source><translation>向き:</translation></message>
    <message><source>Camera</source><translation>カメラ</translation></message>
    <message><source>Auto</source><translation>自動</translation></message>
    <message><source>Off</source><translation>オフ</translation></message>
    <message><source>Red Eye</source><translation>赤目軽減</translation></message>
    <message><source>Fill</source><translation>強制発光</translation></message>
    <message><source>Sunlight</source><translation>太陽光</translation></message>
    <message><source>Cloudy</source><translation>曇り</translation></message>
    <message><source>Tungsten</source><translation>白熱灯</translation></message>
    <message><source>Fluorescent</source><translation>蛍光灯</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>撮影</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>画像</translation></message>
</context>
</TS>
