<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="pl">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Ciśnienie bezwzględne</translation></message>
    <message><source>Air Density</source><translation>Gęstość powietrza</translation></message>
    <message><source>Air Flow</source><translation>Przepływ powietrza</translation></message>
    <message><source>Air Velocity</source><translation>Prędkość powietrza</translation></message>
    <message><source>Altitude</source><translation>Wysokość</translation></message>
    <message><source>Barometric Pressure</source><translation>Ciśnienie atmosferyczne</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Kierunek magnetyczny kompasu</translation></message>
    <message><source>Compass True Direction</source><translation>Kierunek rzeczywisty kompasu</translation></message>
    <message><source>Concrete Temperature</source><translation>Temperatura betonu</translation></message>
    <message><source>Crosswind</source><translation>Wiatr boczny</translation></message>
    <message><source>Date</source><translation>Data</translation></message>
    <message><source>Density Altitude</source><translation>Wysokość gęstościowa</translation></message>
    <message><source>Dew Point</source><translation>Punkt rosy</translation></message>
    <message><source>Evaporation Rate</source><translation>Szybkość parowania</translation></message>
    <message><source>Globe Temperature</source><translation>Temperatura poczernionej kuli</translation></message>
    <message><source>Headwind</source><translation>Wiatr czołowy</translation></message>
    <message><source>Heat Index</source><translation>Indeks ciepła</translation></message>
    <message><source>Humidity Ratio</source><translation>Zawartość wilgoci</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Średnia temperatura promieniowania</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Naturalna temperatura termometru mokrego</translation></message>
    <message><source>Relative Air Density</source><translation>Względna gęstość powietrza</translation></message>
    <message><source>Relative Humidity</source><translation>Wilgotność względna</translation></message>
    <message><source>Temperature</source><translation>Temperatura</translation></message>
    <message><source>Thermal Work Limit</source><translation>Cieplny limit pracy</translation></message>
    <message><source>Unknown</source><translation>Nieznane</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Temperatura termometru mokrego i kuli</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Temperatura termometru mokrego</translation></message>
    <message><source>Wind Chill</source><translation>Ochładzanie wiatrem</translation></message>
    <message><source>Wind Speed</source><translation>Prędkość wiatru</translation></message>
</context>
</TS>
