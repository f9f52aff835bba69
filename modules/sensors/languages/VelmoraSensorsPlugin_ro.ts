<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ro">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Presiune absolută</translation></message>
    <message><source>Air Density</source><translation>Densitatea aerului</translation></message>
    <message><source>Air Flow</source><translation>Debit de aer</translation></message>
    <message><source>Air Velocity</source><translation>Viteza aerului</translation></message>
    <message><source>Altitude</source><translation>Altitudine</translation></message>
    <message><source>Barometric Pressure</source><translation>Presiune atmosferică</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Direcția magnetică a busolei</translation></message>
    <message><source>Compass True Direction</source><translation>Direcția adevărată a busolei</translation></message>
    <message><source>Concrete Temperature</source><translation>Temperatura betonului</translation></message>
    <message><source>Crosswind</source><translation>Vânt lateral</translation></message>
    <message><source>Date</source><translation>Dată</translation></message>
    <message><source>Density Altitude</source><translation>Altitudine densimetrică</translation></message>
    <message><source>Dew Point</source><translation>Punct de rouă</translation></message>
    <message><source>Evaporation Rate</source><translation>Rată de evaporare</translation></message>
    <message><source>Globe Temperature</source><translation>Temperatura globului</translation></message>
    <message><source>Headwind</source><translation>Vânt din față</translation></message>
    <message><source>Heat Index</source><translation>Indice de căldură</translation></message>
    <message><source>Humidity Ratio</source><translation>Raport de umiditate</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Temperatură medie radiantă</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Temperatura naturală a termometrului umed</translation></message>
    <message><source>Relative Air Density</source><translation>Densitatea relativă a aerului</translation></message>
    <message><source>Relative Humidity</source><translation>Umiditate relativă</translation></message>
    <message><source>Temperature</source><translation>Temperatură</translation></message>
    <message><source>Thermal Work Limit</source><translation>Limită termică de lucru</translation></message>
    <message><source>Unknown</source><translation>Necunoscut</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Temperatura termometrului umed și a globului</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Temperatura termometrului umed</translation></message>
    <message><source>Wind Chill</source><translation>Răcire datorată vântului</translation></message>
    <message><source>Wind Speed</source><translation>Viteza vântului</translation></message>
</context>
</TS>
