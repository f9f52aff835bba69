<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ar">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>الفلاش</translation></message>
    <message><source>White Balance</source><translation>توازن اللون الأبيض</translation></message>
    <message><source>Contrast</source><translation>التباين</translation></message>
    <message><source>Saturation</source><translation>التشبع</translation></message>
    <message><source>Sharpening</source><translation>الحدة</translation></message>
    <message><source>Orientation</source><translation>الاتجاه</translation></message>
    <message><source>Orientation:</source><translation>الاتجاه:</translation></message>
    <message><source>Camera</source><translation>الكاميرا</translation></message>
    <message><source>Auto</source><translation>تلقائي</translation></message>
    <message><source>Off</source><translation>إيقاف</translation></message>
    <message><source>Red Eye</source><translation>العين الحمراء</translation></message>
    <message><source>Fill</source><translation>فلاش تكميلي</translation></message>
    <message><source>Sunlight</source><translation>ضوء الشمس</translation></message>
    <message><source>Cloudy</source><translation>غائم</translation></message>
    <message><source>Tungsten</source><translation>تنجستن</translation></message>
    <message><source>Fluorescent</source><translation>فلوريسنت</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>التقاط</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>الصور</translation></message>
</context>
</TS>
