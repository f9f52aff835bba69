<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ru">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Абсолютное давление</translation></message>
    <message><source>Air Density</source><translation>Плотность воздуха</translation></message>
    <message><source>Air Flow</source><translation>Расход воздуха</translation></message>
    <message><source>Air Velocity</source><translation>Скорость воздуха</translation></message>
    <message><source>Altitude</source><translation>Высота</translation></message>
    <message><source>Barometric Pressure</source><translation>Атмосферное давление</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Магнитное направление по компасу</translation></message>
    <message><source>Compass True Direction</source><translation>Истинное направление по компасу</translation></message>
    <message><source>Concrete Temperature</source><translation>Температура бетона</translation></message>
    <message><source>Crosswind</source><translation>Боковой ветер</translation></message>
    <message><source>Date</source><translation>Дата</translation></message>
    <message><source>Density Altitude</source><translation>Высота по плотности</translation></message>
    <message><source>Dew Point</source><translation>Точка росы</translation></message>
    <message><source>Evaporation Rate</source><translation>Скорость испарения</translation></message>
    <message><source>Globe Temperature</source><translation>Температура шарового термометра</translation></message>
    <message><source>Headwind</source><translation>Встречный ветер</translation></message>
    <message><source>Heat Index</source><translation>Индекс жары</translation></message>
    <message><source>Humidity Ratio</source><translation>Влагосодержание</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Средняя радиационная температура</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Естественная температура влажного термометра</translation></message>
    <message><source>Relative Air Density</source><translation>Относительная плотность воздуха</translation></message>
    <message><source>Relative Humidity</source><translation>Относительная влажность</translation></message>
    <message><source>Temperature</source><translation>Температура</translation></message>
    <message><source>Thermal Work Limit</source><translation>Тепловой предел работы</translation></message>
    <message><source>Unknown</source><translation>Неизвестно</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Температура влажного шарового термометра</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Температура влажного термометра</translation></message>
    <message><source>Wind Chill</source><translation>Ветровое охлаждение</translation></message>
    <message><source>Wind Speed</source><translation>Скорость ветра</translation></message>
</context>
</TS>
