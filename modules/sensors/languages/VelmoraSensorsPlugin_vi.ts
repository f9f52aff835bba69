<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="vi">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Áp suất tuyệt đối</translation></message>
    <message><source>Air Density</source><translation>Mật độ không khí</translation></message>
    <message><source>Air Flow</source><translation>Lưu lượng không khí</translation></message>
    <message><source>Air Velocity</source><translation>Vận tốc không khí</translation></message>
    <message><source>Altitude</source><translation>Độ cao</translation></message>
    <message><source>Barometric Pressure</source><translation>Áp suất khí quyển</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Hướng từ của la bàn</translation></message>
    <message><source>Compass True Direction</source><translation>Hướng thực của la bàn</translation></message>
    <message><source>Concrete Temperature</source><translation>Nhiệt độ bê tông</translation></message>
    <message><source>Crosswind</source><translation>Gió ngang</translation></message>
    <message><source>Date</source><translation>Ngày</translation></message>
    <message><source>Density Altitude</source><translation>Độ cao mật độ</translation></message>
    <message><source>Dew Point</source><translation>Điểm sương</translation></message>
    <message><source>Evaporation Rate</source><translation>Tốc độ bay hơi</translation></message>
    <message><source>Globe Temperature</source><translation>Nhiệt độ cầu</translation></message>
    <message><source>Headwind</source><translation>Gió ngược</translation></message>
    <message><source>Heat Index</source><translation>Chỉ số nhiệt</translation></message>
    <message><source>Humidity Ratio</source><translation>Tỷ lệ ẩm</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Nhiệt độ bức xạ trung bình</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Nhiệt độ bầu ướt tự nhiên</translation></message>
    <message><source>Relative Air Density</source><translation>Mật độ không khí tương đối</translation></message>
    <message><source>Relative Humidity</source><translation>Độ ẩm tương đối</translation></message>
    <message><source>Temperature</source><translation>Nhiệt độ</translation></message>
    <message><source>Thermal Work Limit</source><translation>Giới hạn làm việc nhiệt</translation></message>
    <message><source>Unknown</source><translation>Không xác định</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Nhiệt độ cầu ướt</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Nhiệt độ bầu ướt</translation></message>
    <message><source>Wind Chill</source><translation>Độ lạnh do gió</translation></message>
    <message><source>Wind Speed</source><translation>Tốc độ gió</translation></message>
</context>
</TS>
