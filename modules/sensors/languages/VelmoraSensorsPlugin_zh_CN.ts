<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="zh_CN">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>绝对压力</translation></message>
    <message><source>Air Density</source><translation>空气密度</translation></message>
    <message><source>Air Flow</source><translation>风量</translation></message>
    <message><source>Air Velocity</source><translation>气流速度</translation></message>
    <message><source>Altitude</source><translation>海拔</translation></message>
    <message><source>Barometric Pressure</source><translation>气压</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>磁方位</translation></message>
    <message><source>Compass True Direction</source><translation>真方位</translation></message>
    <message><source>Concrete Temperature</source><translation>混凝土温度</translation></message>
    <message><source>Crosswind</source><translation>侧风</translation></message>
    <message><source>Date</source><translation>日期</translation></message>
    <message><source>Density Altitude</source><translation>密度高度</translation></message>
    <message><source>Dew Point</source><translation>露点</translation></message>
    <message><source>Evaporation Rate</source><translation>蒸发率</translation></message>
    <message><source>Globe Temperature</source><translation>黑球温度</translation></message>
    <message><source>Headwind</source><translation>逆风</translation></message>
    <message><source>Heat Index</source><translation>热指数</translation></message>
    <message><source>Humidity Ratio</source><translation>含湿量</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>平均辐射温度</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>自然湿球温度</translation></message>
    <message><source>Relative Air Density</source><translation>相对空气密度</translation></message>
    <message><source>Relative Humidity</source><translation>相对湿度</translation></message>
    <message><source>Temperature</source><translation>温度</translation></message>
    <message><source>Thermal Work Limit</source><translation>热工作极限</translation></message>
    <message><source>Unknown</source><translation>未知</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>湿球黑球温度</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>湿球温度</translation></message>
    <message><source>Wind Chill</source><translation>风寒温度</translation></message>
    <message><source>Wind Speed</source><translation>风速</translation></message>
</context>
</TS>
