<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="zh_TW">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>正在下載相依項目 %1/%2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>閃光燈</translation></message>
    <message><source>White Balance</source><translation>白平衡</translation></message>
    <message><source>Contrast</source><translation>對比</translation></message>
    <message><source>Saturation</source><translation>飽和度</translation></message>
    <message><source>Sharpening</source><translation>銳利化</translation></message>
    <message><source>Orientation</source><translation>方向</translation></message>
    <message><source>Orientation:</source><translation>方向:</translation></message>
    <message><source>Camera</source><translation>相機</translation></message>
    <message><source>Auto</source><translation>自動</translation></message>
    <message><source>Off</source><translation>關閉</translation></message>
    <message><source>Red Eye</source><translation>防紅眼</translation></message>
    <message><source>Fill</source><translation>補光</translation></message>
    <message><source>Sunlight</source><translation>日光</translation></message>
    <message><source>Cloudy</source><translation>陰天</translation></message>
    <message><source>Tungsten</source><translation>鎢絲燈</translation></message>
    <message><source>Fluorescent</source><translation>螢光燈</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>拍照</translation></message>
    <message><source>No camera was found.</source><translation>找不到相機。</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>影像</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>缺少使用者名稱或密碼</translation></message>
    <message><source>No portal address</source><translation>沒有入口網站位址</translation></message>
    <message><source>The portal was changed</source><translation>入口網站已變更</translation></message>
    <message><source>The portal does not answer</source><translation>入口網站沒有回應</translation></message>
    <message><source>The portal names no token service</source><translation>入口網站未指定權杖服務</translation></message>
    <message><source>The portal's token service is not secure</source><translation>入口網站的權杖服務不安全</translation></message>
    <message><source>The portal sent no token</source><translation>入口網站未傳送權杖</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>正在登入 %1</translation></message>
    <message><source>Sign in to %1</source><translation>登入 %1</translation></message>
    <message><source>Username</source><translation>使用者名稱</translation></message>
    <message><source>Password</source><translation>密碼</translation></message>
    <message><source>Remember me</source><translation>記住我</translation></message>
    <message><source>Signing In</source><translation>正在登入</translation></message>
    <message><source>Sign In</source><translation>登入</translation></message>
    <message><source>Cancel</source><translation>取消</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>這不是入口網站的位址</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor 要求 Portal for Kartix 10.3.1 設定有託管伺服器和 Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>入口網站沒有回應</translation></message>
    <message><source>Portals</source><translation>入口網站</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>選取您目前使用的 Kartix 入口網站</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>您的 Portal for Kartix 的 URL</translation></message>
    <message><source>Ignore SSL Errors</source><translation>忽略 SSL 錯誤</translation></message>
    <message><source>Add Portal</source><translation>新增入口網站</translation></message>
</context>
</TS>
