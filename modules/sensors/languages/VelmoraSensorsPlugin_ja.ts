<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ja">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>絶対圧</translation></message>
    <message><source>Air Density</source><translation>空気密度</translation></message>
    <message><source>Air Flow</source><translation>風量</translation></message>
    <message><source>Air Velocity</source><translation>気流速度</translation></message>
    <message><source>Altitude</source><translation>高度</translation></message>
    <message><source>Barometric Pressure</source><translation>気圧</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>磁方位</translation></message>
    <message><source>Compass True Direction</source><translation>真方位</translation></message>
    <message><source>Concrete Temperature</source><translation>コンクリート温度</translation></message>
    <message><source>Crosswind</source><translation>横風</translation></message>
    <message><source>Date</source><translation>日付</translation></message>
    <message><source>Density Altitude</source><translation>密度高度</translation></message>
    <message><source>Dew Point</source><translation>露点</translation></message>
    <message><source>Evaporation Rate</source><translation>蒸発率</translation></message>
    <message><source>Globe Temperature</source><translation>黒球温度</translation></message>
    <message><source>Headwind</source><translation>向かい風</translation></message>
    <message><source>Heat Index</source><translation>熱指数</translation></message>
    <message><source>Humidity Ratio</source><translation>混合比</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>平均放射温度</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>自然湿球温度</translation></message>
    <message><source>Relative Air Density</source><translation>相対空気密度</translation></message>
    <message><source>Relative Humidity</source><translation>相対湿度</translation></message>
    <message><source>Temperature</source><translation>温度</translation></message>
    <message><source>Thermal Work Limit</source><translation>温熱作業限界</translation></message>
    <message><source>Unknown</source><translation>不明</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>湿球黒球温度</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>湿球温度</translation></message>
    <message><source>Wind Chill</source><translation>風冷温度</translation></message>
    <message><source>Wind Speed</source><translation>風速</translation></message>
</context>
</TS>
