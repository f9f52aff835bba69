<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="zh_TW">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>絕對壓力</translation></message>
    <message><source>Air Density</source><translation>空氣密度</translation></message>
    <message><source>Air Flow</source><translation>風量</translation></message>
    <message><source>Air Velocity</source><translation>氣流速度</translation></message>
    <message><source>Altitude</source><translation>海拔</translation></message>
    <message><source>Barometric Pressure</source><translation>氣壓</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>磁方位</translation></message>
    <message><source>Compass True Direction</source><translation>真方位</translation></message>
    <message><source>Concrete Temperature</source><translation>混凝土溫度</translation></message>
    <message><source>Crosswind</source><translation>側風</translation></message>
    <message><source>Date</source><translation>日期</translation></message>
    <message><source>Density Altitude</source><translation>密度高度</translation></message>
    <message><source>Dew Point</source><translation>露點</translation></message>
    <message><source>Evaporation Rate</source><translation>蒸發率</translation></message>
    <message><source>Globe Temperature</source><translation>黑球溫度</translation></message>
    <message><source>Headwind</source><translation>逆風</translation></message>
    <message><source>Heat Index</source><translation>熱指數</translation></message>
    <message><source>Humidity Ratio</source><translation>濕度比</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>平均輻射溫度</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>自然濕球溫度</translation></message>
    <message><source>Relative Air Density</source><translation>相對空氣密度</translation></message>
    <message><source>Relative Humidity</source><translation>相對濕度</translation></message>
    <message><source>Temperature</source><translation>溫度</translation></message>
    <message><source>Thermal Work Limit</source><translation>熱工作極限</translation></message>
    <message><source>Unknown</source><translation>未知</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>綜合溫度熱指數</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>濕球溫度</translation></message>
    <message><source>Wind Chill</source><translation>風寒溫度</translation></message>
    <message><source>Wind Speed</source><translation>風速</translation></message>
</context>
</TS>
