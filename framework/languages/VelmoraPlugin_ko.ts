<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ko">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>플래시</translation></message>
    <message><source>White Balance</source><translation>화이트 밸런스</translation></message>
    <message><source>Contrast</source><translation>대비</translation></message>
    <message><source>Saturation</source><translation>채도</translation></message>
    <message><source>Sharpening</source><translation>선명도</translation></message>
    <message><source>Orientation</source><translation>방향</translation></message>
    <message><source>Orientation:</source><translation>방향:</translation></message>
    <message><source>Camera</source><translation>카메라</translation></message>
    <message><source>Auto</source><translation>자동</translation></message>
    <message><source>Off</source><translation>끔</translation></message>
    <message><source>Red Eye</source><translation>적목 감소</translation></message>
    <message><source>Fill</source><translation>강제 발광</translation></message>
    <message><source>Sunlight</source><translation>태양광</translation></message>
    <message><source>Cloudy</source><translation>흐림</translation></message>
    <message><source>Tungsten</source><translation>백열등</translation></message>
    <message><source>Fluorescent</source><translation>형광등</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>촬영</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>이미지</translation></message>
</context>
</TS>
