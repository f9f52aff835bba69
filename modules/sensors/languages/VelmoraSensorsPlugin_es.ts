<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="es">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Presión absoluta</translation></message>
    <message><source>Air Density</source><translation>Densidad del aire</translation></message>
    <message><source>Air Flow</source><translation>Caudal de aire</translation></message>
    <message><source>Air Velocity</source><translation>Velocidad del aire</translation></message>
    <message><source>Altitude</source><translation>Altitud</translation></message>
    <message><source>Barometric Pressure</source><translation>Presión barométrica</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Rumbo magnético de la brújula</translation></message>
    <message><source>Compass True Direction</source><translation>Rumbo verdadero de la brújula</translation></message>
    <message><source>Concrete Temperature</source><translation>Temperatura del hormigón</translation></message>
    <message><source>Crosswind</source><translation>Viento cruzado</translation></message>
    <message><source>Date</source><translation>Fecha</translation></message>
    <message><source>Density Altitude</source><translation>Altitud de densidad</translation></message>
    <message><source>Dew Point</source><translation>Punto de rocío</translation></message>
    <message><source>Evaporation Rate</source><translation>Tasa de evaporación</translation></message>
    <message><source>Globe Temperature</source><translation>Temperatura de globo</translation></message>
    <message><source>Headwind</source><translation>Viento de frente</translation></message>
    <message><source>Heat Index</source><translation>Índice de calor</translation></message>
    <message><source>Humidity Ratio</source><translation>Relación de humedad</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Temperatura radiante media</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Temperatura natural de bulbo húmedo</translation></message>
    <message><source>Relative Air Density</source><translation>Densidad relativa del aire</translation></message>
    <message><source>Relative Humidity</source><translation>Humedad relativa</translation></message>
    <message><source>Temperature</source><translation>Temperatura</translation></message>
    <message><source>Thermal Work Limit</source><translation>Límite térmico de trabajo</translation></message>
    <message><source>Unknown</source><translation>Desconocido</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Temperatura de globo y bulbo húmedo</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Temperatura de bulbo húmedo</translation></message>
    <message><source>Wind Chill</source><translation>Sensación térmica por viento</translation></message>
    <message><source>Wind Speed</source><translation>Velocidad del viento</translation></message>
</context>
</TS>
