<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="tr">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Mutlak basınç</translation></message>
    <message><source>Air Density</source><translation>Hava yoğunluğu</translation></message>
    <message><source>Air Flow</source><translation>Hava akışı</translation></message>
    <message><source>Air Velocity</source><translation>Hava hızı</translation></message>
    <message><source>Altitude</source><translation>Rakım</translation></message>
    <message><source>Barometric Pressure</source><translation>Barometrik basınç</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Manyetik pusula yönü</translation></message>
    <message><source>Compass True Direction</source><translation>Gerçek pusula yönü</translation></message>
    <message><source>Concrete Temperature</source><translation>Beton sıcaklığı</translation></message>
    <message><source>Crosswind</source><translation>Yan rüzgâr</translation></message>
    <message><source>Date</source><translation>Tarih</translation></message>
    <message><source>Density Altitude</source><translation>Yoğunluk irtifası</translation></message>
    <message><source>Dew Point</source><translation>Çiy noktası</translation></message>
    <message><source>Evaporation Rate</source><translation>Buharlaşma hızı</translation></message>
    <message><source>Globe Temperature</source><translation>Küre sıcaklığı</translation></message>
    <message><source>Headwind</source><translation>Karşı rüzgâr</translation></message>
    <message><source>Heat Index</source><translation>Isı indeksi</translation></message>
    <message><source>Humidity Ratio</source><translation>Nem oranı</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Ortalama ışınım sıcaklığı</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Doğal yaş termometre sıcaklığı</translation></message>
    <message><source>Relative Air Density</source><translation>Bağıl hava yoğunluğu</translation></message>
    <message><source>Relative Humidity</source><translation>Bağıl nem</translation></message>
    <message><source>Temperature</source><translation>Sıcaklık</translation></message>
    <message><source>Thermal Work Limit</source><translation>Isıl çalışma sınırı</translation></message>
    <message><source>Unknown</source><translation>Bilinmiyor</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Yaş termometre küre sıcaklığı</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Yaş termometre sıcaklığı</translation></message>
    <message><source>Wind Chill</source><translation>Rüzgâr soğuğu</translation></message>
    <message><source>Wind Speed</source><translation>Rüzgâr hızı</translation></message>
</context>
</TS>
