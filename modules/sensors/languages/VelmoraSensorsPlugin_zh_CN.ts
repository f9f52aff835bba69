<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="zh_CN">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation type="unfinished"/></message>
    <message><source>Air Density</source><translation>空气密度</translation></message>
    <message><source>Air Flow</source><translation type="unfinished"/></message>
    <message><source>Air Velocity</source><translation type="unfinished"/></message>
    <message><source>Altitude</source><translation>海拔</translation></message>
    <message><source>Barometric Pressure</source><translation>气压</translation></message>
    <message><source>Compass Magnetic Direction</source><translation type="unfinished"/></message>
    <message><source>Compass True Direction</source><translation type="unfinished"/></message>
    <message><source>Concrete Temperature</source><translation type="unfinished"/></message>
    <message><source>Crosswind</source><translation>侧风</translation></message>
    <message><source>Date</source><translation>日期</translation></message>
    <message><source>Density Altitude</source><translation type="unfinished"/></message>
    <message><source>Dew Point</source><translation>露点</translation></message>
    <message><source>Evaporation Rate</source><translation type="unfinished"/></message>
    <message><source>Globe Temperature</source><translation type="unfinished"/></message>
    <message><source>Headwind</source><translation>逆风</translation></message>
    <message><source>Heat Index</source><translation type="unfinished"/></message>
    <message><source>Humidity Ratio</source><translation type="unfinished"/></message>
    <message><source>Mean Radiant Temperature</source><translation type="unfinished"/></message>
    <message><source>Natural Wet Bulb Temperature</source><translation type="unfinished"/></message>
    <message><source>Relative Air Density</source><translation type="unfinished"/></message>
    <message><source>Relative Humidity</source><translation>相对湿度</translation></message>
    <message><source>Temperature</source><translation>温度</translation></message>
    <message><source>Thermal Work Limit</source><translation type="unfinished"/></message>
    <message><source>Unknown</source><translation>未知</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation type="unfinished"/></message>
    <message><source>Wet Bulb Temperature</source><translation type="unfinished"/></message>
    <message><source>Wind Chill</source><translation type="unfinished"/></message>
    <message><source>Wind Speed</source><translation>风速</translation></message>
</context>
</TS>
