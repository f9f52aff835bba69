<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="sr">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Апсолутни притисак</translation></message>
    <message><source>Air Density</source><translation>Густина ваздуха</translation></message>
    <message><source>Air Flow</source><translation>Проток ваздуха</translation></message>
    <message><source>Air Velocity</source><translation>Брзина ваздуха</translation></message>
    <message><source>Altitude</source><translation>Надморска висина</translation></message>
    <message><source>Barometric Pressure</source><translation>Атмосферски притисак</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Магнетни правац компаса</translation></message>
    <message><source>Compass True Direction</source><translation>Прави правац компаса</translation></message>
    <message><source>Concrete Temperature</source><translation>Температура бетона</translation></message>
    <message><source>Crosswind</source><translation>Бочни ветар</translation></message>
    <message><source>Date</source><translation>Датум</translation></message>
    <message><source>Density Altitude</source><translation>Висина по густини</translation></message>
    <message><source>Dew Point</source><translation>Тачка росе</translation></message>
    <message><source>Evaporation Rate</source><translation>Брзина испаравања</translation></message>
    <message><source>Globe Temperature</source><translation>Температура глобус-термометра</translation></message>
    <message><source>Headwind</source><translation>Чеони ветар</translation></message>
    <message><source>Heat Index</source><translation>Топлотни индекс</translation></message>
    <message><source>Humidity Ratio</source><translation>Однос влаге</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Средња температура зрачења</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Природна температура влажног термометра</translation></message>
    <message><source>Relative Air Density</source><translation>Релативна густина ваздуха</translation></message>
    <message><source>Relative Humidity</source><translation>Релативна влажност</translation></message>
    <message><source>Temperature</source><translation>Температура</translation></message>
    <message><source>Thermal Work Limit</source><translation>Топлотна граница рада</translation></message>
    <message><source>Unknown</source><translation>Непознато</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Температура влажног и глобус-термометра</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Температура влажног термометра</translation></message>
    <message><source>Wind Chill</source><translation>Хлађење ветром</translation></message>
    <message><source>Wind Speed</source><translation>Брзина ветра</translation></message>
</context>
</TS>
