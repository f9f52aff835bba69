<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ko">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>절대 압력</translation></message>
    <message><source>Air Density</source><translation>공기 밀도</translation></message>
    <message><source>Air Flow</source><translation>풍량</translation></message>
    <message><source>Air Velocity</source><translation>기류 속도</translation></message>
    <message><source>Altitude</source><translation>고도</translation></message>
    <message><source>Barometric Pressure</source><translation>기압</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>자북 방위</translation></message>
    <message><source>Compass True Direction</source><translation>진북 방위</translation></message>
    <message><source>Concrete Temperature</source><translation>콘크리트 온도</translation></message>
    <message><source>Crosswind</source><translation>측풍</translation></message>
    <message><source>Date</source><translation>날짜</translation></message>
    <message><source>Density Altitude</source><translation>밀도 고도</translation></message>
    <message><source>Dew Point</source><translation>이슬점</translation></message>
    <message><source>Evaporation Rate</source><translation>증발률</translation></message>
    <message><source>Globe Temperature</source><translation>흑구 온도</translation></message>
    <message><source>Headwind</source><translation>맞바람</translation></message>
    <message><source>Heat Index</source><translation>열 지수</translation></message>
    <message><source>Humidity Ratio</source><translation>습도비</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>평균 복사 온도</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>자연 습구 온도</translation></message>
    <message><source>Relative Air Density</source><translation>상대 공기 밀도</translation></message>
    <message><source>Relative Humidity</source><translation>상대 습도</translation></message>
    <message><source>Temperature</source><translation>온도</translation></message>
    <message><source>Thermal Work Limit</source><translation>열 작업 한계</translation></message>
    <message><source>Unknown</source><translation>알 수 없음</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>습구 흑구 온도</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>습구 온도</translation></message>
    <message><source>Wind Chill</source><translation>풍속 냉각</translation></message>
    <message><source>Wind Speed</source><translation>풍속</translation></message>
</context>
</TS>
