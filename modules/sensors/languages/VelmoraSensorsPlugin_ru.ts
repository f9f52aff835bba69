<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ru">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation type="unfinished"/></message>
    <message><source>Air Density</source><translation>Плотность воздуха</translation></message>
    <message><source>Air Flow</source><translation type="unfinished"/></message>
    <message><source>Air Velocity</source><translation type="unfinished"/></message>
    <message><source>Altitude</source><translation>Высота</translation></message>
    <message><source>Barometric Pressure</source><translation>Атмосферное давление</translation></message>
    <message><source>Compass Magnetic Direction</source><translation type="unfinished"/></message>
    <message><source>Compass True Direction</source><translation type="unfinished"/></message>
    <message><source>Concrete Temperature</source><translation type="unfinished"/></message>
    <message><source>Crosswind</source><translation>Боковой ветер</translation></message>
    <message><source>Date</source><translation>Дата</translation></message>
    <message><source>Density Altitude</source><translation type="unfinished"/></message>
    <message><source>Dew Point</source><translation>Точка росы</translation></message>
    <message><source>Evaporation Rate</source><translation type="unfinished"/></message>
    <message><source>Globe Temperature</source><translation type="unfinished"/></message>
    <message><source>Headwind</source><translation>Встречный ветер</translation></message>
    <message><source>Heat Index</source><translation type="unfinished"/></message>
    <message><source>Humidity Ratio</source><translation type="unfinished"/></message>
    <message><source>Mean Radiant Temperature</source><translation type="unfinished"/></message>
    <message><source>Natural Wet Bulb Temperature</source><translation type="unfinished"/></message>
    <message><source>Relative Air Density</source><translation type="unfinished"/></message>
    <message><source>Relative Humidity</source><translation>Относительная влажность</translation></message>
    <message><source>Temperature</source><translation>Температура</translation></message>
    <message><source>Thermal Work Limit</source><translation type="unfinished"/></message>
    <message><source>Unknown</source><translation>Неизвестно</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation type="unfinished"/></message>
    <message><source>Wet Bulb Temperature</source><translation type="unfinished"/></message>
    <message><source>Wind Chill</source><translation type="unfinished"/></message>
    <message><source>Wind Speed</source><translation>Скорость ветра</translation></message>
</context>
</TS>
