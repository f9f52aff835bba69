<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ja">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>位置を非表示</translation></message>
    <message><source>Show Position</source><translation>位置を表示</translation></message>
    <message><source>Off</source><translation>オフ</translation></message>
    <message><source>On</source><translation>オン</translation></message>
    <message><source>Autopan</source><translation>位置に追従</translation></message>
    <message><source>Navigation</source><translation>ナビゲーション</translation></message>
    <message><source>Compass</source><translation>コンパス</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>種類</translation></message>
    <message><source>Owner</source><translation>所有者</translation></message>
    <message><source>Created</source><translation>作成日</translation></message>
    <message><source>Last Modified</source><translation>最終更新日</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>
