<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="zh_CN">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>正在下载依赖项 %1/%2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>闪光灯</translation></message>
    <message><source>White Balance</source><translation>白平衡</translation></message>
    <message><source>Contrast</source><translation>对比度</translation></message>
    <message><source>Saturation</source><translation>饱和度</translation></message>
    <message><source>Sharpening</source><translation>锐化</translation></message>
    <message><source>Orientation</source><translation>方向</translation></message>
    <message><source>Orientation:</source><translation>方向:</translation></message>
    <message><source>Camera</source><translation>相机</translation></message>
    <message><source>Auto</source><translation>自动</translation></message>
    <message><source>Off</source><translation>关闭</translation></message>
    <message><source>Red Eye</source><translation>防红眼</translation></message>
    <message><source>Fill</source><translation>补光</translation></message>
    <message><source>Sunlight</source><translation>日光</translation></message>
    <message><source>Cloudy</source><translation>阴天</translation></message>
    <message><source>Tungsten</source><translation>钨丝灯</translation></message>
    <message><source>Fluorescent</source><translation>荧光灯</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>拍照</translation></message>
    <message><source>No camera was found.</source><translation>未找到相机。</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>图像</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>缺少用户名或密码</translation></message>
    <message><source>No portal address</source><translation>没有门户地址</translation></message>
    <message><source>The portal was changed</source><translation>门户已更改</translation></message>
    <message><source>The portal does not answer</source><translation>门户没有响应</translation></message>
    <message><source>The portal names no token service</source><translation>门户未指定令牌服务</translation></message>
    <message><source>The portal's token service is not secure</source><translation>门户的令牌服务不安全</translation></message>
    <message><source>The portal sent no token</source><translation>门户未发送令牌</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>正在登录 %1</translation></message>
    <message><source>Sign in to %1</source><translation>登录 %1</translation></message>
    <message><source>Username</source><translation>用户名</translation></message>
    <message><source>Password</source><translation>密码</translation></message>
    <message><source>Remember me</source><translation>记住我</translation></message>
    <message><source>Signing In</source><translation>正在登录</translation></message>
    <message><source>Sign In</source><translation>登录</translation></message>
    <message><source>Cancel</source><translation>取消</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>这不是门户的地址</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor 要求 Portal for Kartix 10.3.1 配置有托管服务器和 Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>门户没有响应</translation></message>
    <message><source>Portals</source><translation>门户</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>选择您当前使用的 Kartix 门户</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>您的 Portal for Kartix 的 URL</translation></message>
    <message><source>Ignore SSL Errors</source><translation>忽略 SSL 错误</translation></message>
    <message><source>Add Portal</source><translation>添加门户</translation></message>
</context>
</TS>
