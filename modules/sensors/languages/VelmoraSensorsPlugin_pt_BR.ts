<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="pt_BR">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Pressão absoluta</translation></message>
    <message><source>Air Density</source><translation>Densidade do ar</translation></message>
    <message><source>Air Flow</source><translation>Vazão de ar</translation></message>
    <message><source>Air Velocity</source><translation>Velocidade do ar</translation></message>
    <message><source>Altitude</source><translation>Altitude</translation></message>
    <message><source>Barometric Pressure</source><translation>Pressão barométrica</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Direção magnética da bússola</translation></message>
    <message><source>Compass True Direction</source><translation>Direção verdadeira da bússola</translation></message>
    <message><source>Concrete Temperature</source><translation>Temperatura do concreto</translation></message>
    <message><source>Crosswind</source><translation>Vento cruzado</translation></message>
    <message><source>Date</source><translation>Data</translation></message>
    <message><source>Density Altitude</source><translation>Altitude de densidade</translation></message>
    <message><source>Dew Point</source><translation>Ponto de orvalho</translation></message>
    <message><source>Evaporation Rate</source><translation>Taxa de evaporação</translation></message>
    <message><source>Globe Temperature</source><translation>Temperatura de globo</translation></message>
    <message><source>Headwind</source><translation>Vento de proa</translation></message>
    <message><source>Heat Index</source><translation>Índice de calor</translation></message>
    <message><source>Humidity Ratio</source><translation>Razão de umidade</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Temperatura radiante média</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Temperatura de bulbo úmido natural</translation></message>
    <message><source>Relative Air Density</source><translation>Densidade relativa do ar</translation></message>
    <message><source>Relative Humidity</source><translation>Umidade relativa</translation></message>
    <message><source>Temperature</source><translation>Temperatura</translation></message>
    <message><source>Thermal Work Limit</source><translation>Limite térmico de trabalho</translation></message>
    <message><source>Unknown</source><translation>Desconhecido</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Temperatura de bulbo úmido e de globo</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Temperatura de bulbo úmido</translation></message>
    <message><source>Wind Chill</source><translation>Resfriamento pelo vento</translation></message>
    <message><source>Wind Speed</source><translation>Velocidade do vento</translation></message>
</context>
</TS>
