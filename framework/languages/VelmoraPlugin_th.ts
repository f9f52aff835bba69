<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="th">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>กำลังดาวน์โหลดส่วนที่ต้องใช้ %1 จาก %2<byte value="xd"/>
%3</translation></message>
</context>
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
    <message><source>No camera was found.</source><translation>ไม่พบกล้อง</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>รูปภาพ</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>ไม่มีชื่อผู้ใช้หรือรหัสผ่าน</translation></message>
    <message><source>No portal address</source><translation>ไม่มีที่อยู่พอร์ทัล</translation></message>
    <message><source>The portal was changed</source><translation>มีการเปลี่ยนพอร์ทัล</translation></message>
    <message><source>The portal does not answer</source><translation>พอร์ทัลไม่ตอบสนอง</translation></message>
    <message><source>The portal names no token service</source><translation>พอร์ทัลไม่ได้ระบุบริการโทเค็น</translation></message>
    <message><source>The portal's token service is not secure</source><translation>บริการโทเค็นของพอร์ทัลไม่ปลอดภัย</translation></message>
    <message><source>The portal sent no token</source><translation>พอร์ทัลไม่ได้ส่งโทเค็น</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>กำลังลงชื่อเข้าใช้ %1</translation></message>
    <message><source>Sign in to %1</source><translation>ลงชื่อเข้าใช้ %1</translation></message>
    <message><source>Username</source><translation>ชื่อผู้ใช้</translation></message>
    <message><source>Password</source><translation>รหัสผ่าน</translation></message>
    <message><source>Remember me</source><translation>จดจำฉัน</translation></message>
    <message><source>Signing In</source><translation>กำลังลงชื่อเข้าใช้</translation></message>
    <message><source>Sign In</source><translation>ลงชื่อเข้าใช้</translation></message>
    <message><source>Cancel</source><translation>ยกเลิก</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>นี่ไม่ใช่ที่อยู่ของพอร์ทัล</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor ต้องการให้ Portal for Kartix 10.3.1 กำหนดค่าพร้อมเซิร์ฟเวอร์ที่โฮสต์และ Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>พอร์ทัลไม่ตอบสนอง</translation></message>
    <message><source>Portals</source><translation>พอร์ทัล</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>เลือกพอร์ทัล Kartix ที่คุณใช้งาน</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>URL ของ Portal for Kartix ของคุณ</translation></message>
    <message><source>Ignore SSL Errors</source><translation>ละเว้นข้อผิดพลาด SSL</translation></message>
    <message><source>Add Portal</source><translation>เพิ่มพอร์ทัล</translation></message>
</context>
</TS>
