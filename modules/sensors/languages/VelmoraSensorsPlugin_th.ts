<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="th">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>ความดันสัมบูรณ์</translation></message>
    <message><source>Air Density</source><translation>ความหนาแน่นของอากาศ</translation></message>
    <message><source>Air Flow</source><translation>อัตราการไหลของอากาศ</translation></message>
    <message><source>Air Velocity</source><translation>ความเร็วอากาศ</translation></message>
    <message><source>Altitude</source><translation>ระดับความสูง</translation></message>
    <message><source>Barometric Pressure</source><translation>ความกดอากาศ</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>ทิศแม่เหล็กของเข็มทิศ</translation></message>
    <message><source>Compass True Direction</source><translation>ทิศจริงของเข็มทิศ</translation></message>
    <message><source>Concrete Temperature</source><translation>อุณหภูมิคอนกรีต</translation></message>
    <message><source>Crosswind</source><translation>ลมขวาง</translation></message>
    <message><source>Date</source><translation>วันที่</translation></message>
    <message><source>Density Altitude</source><translation>ความสูงตามความหนาแน่น</translation></message>
    <message><source>Dew Point</source><translation>จุดน้ำค้าง</translation></message>
    <message><source>Evaporation Rate</source><translation>อัตราการระเหย</translation></message>
    <message><source>Globe Temperature</source><translation>อุณหภูมิโกลบ</translation></message>
    <message><source>Headwind</source><translation>ลมต้าน</translation></message>
    <message><source>Heat Index</source><translation>ดัชนีความร้อน</translation></message>
    <message><source>Humidity Ratio</source><translation>อัตราส่วนความชื้น</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>อุณหภูมิการแผ่รังสีเฉลี่ย</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>อุณหภูมิกระเปาะเปียกตามธรรมชาติ</translation></message>
    <message><source>Relative Air Density</source><translation>ความหนาแน่นสัมพัทธ์ของอากาศ</translation></message>
    <message><source>Relative Humidity</source><translation>ความชื้นสัมพัทธ์</translation></message>
    <message><source>Temperature</source><translation>อุณหภูมิ</translation></message>
    <message><source>Thermal Work Limit</source><translation>ขีดจำกัดการทำงานในความร้อน</translation></message>
    <message><source>Unknown</source><translation>ไม่ทราบ</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>อุณหภูมิเวตบัลบ์โกลบ</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>อุณหภูมิกระเปาะเปียก</translation></message>
    <message><source>Wind Chill</source><translation>ความหนาวเย็นจากลม</translation></message>
    <message><source>Wind Speed</source><translation>ความเร็วลม</translation></message>
</context>
</TS>
