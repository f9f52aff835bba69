<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="he">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>מבזק</translation></message>
    <message><source>White Balance</source><translation>איזון לבן</translation></message>
    <message><source>Contrast</source><translation>ניגודיות</translation></message>
    <message><source>Saturation</source><translation>רוויה</translation></message>
    <message><source>Sharpening</source><translation>חידוד</translation></message>
    <message><source>Orientation</source><translation>כיוון</translation></message>
    <message><source>Orientation:</source><translation>כיוון:</translation></message>
    <message><source>Camera</source><translation>מצלמה</translation></message>
    <message><source>Auto</source><translation>אוטומטי</translation></message>
    <message><source>Off</source><translation>כבוי</translation></message>
    <message><source>Red Eye</source><translation>עיניים אדומות</translation></message>
    <message><source>Fill</source><translation>מילוי</translation></message>
    <message><source>Sunlight</source><translation>אור שמש</translation></message>
    <message><source>Cloudy</source><translation>מעונן</translation></message>
    <message><source>Tungsten</source><translation>נורת להט</translation></message>
    <message><source>Fluorescent</source><translation>פלואורסצנט</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>צילום</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>תמונות</translation></message>
</context>
</TS>
