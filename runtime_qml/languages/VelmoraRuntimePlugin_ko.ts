<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ko">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>위치 숨기기</translation></message>
    <message><source>Show Position</source><translation>위치 표시</translation></message>
    <message><source>Off</source><translation>끄기</translation></message>
    <message><source>On</source><translation>켜기</translation></message>
    <message><source>Autopan</source><translation>위치 따라가기</translation></message>
    <message><source>Navigation</source><translation>내비게이션</translation></message>
    <message><source>Compass</source><translation>나침반</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>유형</translation></message>
    <message><source>Owner</source><translation>소유자</translation></message>
    <message><source>Created</source><translation>만든 날짜</translation></message>
    <message><source>Last Modified</source><translation>마지막 수정</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>
