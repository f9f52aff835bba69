<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ja">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>依存関係をダウンロードしています (%1/%2)<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>フラッシュ</translation></message>
    <message><source>White Balance</source><translation>ホワイトバランス</translation></message>
    <message><source>Contrast</source><translation>コントラスト</translation></message>
    <message><source>Saturation</source><translation>彩度</translation></message>
    <message><source>Sharpening</source><translation>シャープネス</translation></message>
    <message><source>Orientation</source><translation>向き</translation></message>
    <message><source>Orientation:</source><translation>向き:</translation></message>
    <message><source>Camera</source><translation>カメラ</translation></message>
    <message><source>Auto</source><translation>自動</translation></message>
    <message><source>Off</source><translation>オフ</translation></message>
    <message><source>Red Eye</source><translation>赤目軽減</translation></message>
    <message><source>Fill</source><translation>強制発光</translation></message>
    <message><source>Sunlight</source><translation>太陽光</translation></message>
    <message><source>Cloudy</source><translation>曇り</translation></message>
    <message><source>Tungsten</source><translation>白熱灯</translation></message>
    <message><source>Fluorescent</source><translation>蛍光灯</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>撮影</translation></message>
    <message><source>No camera was found.</source><translation>カメラが見つかりません。</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>画像</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>ユーザー名またはパスワードがありません</translation></message>
    <message><source>No portal address</source><translation>ポータルのアドレスがありません</translation></message>
    <message><source>The portal was changed</source><translation>ポータルが変更されました</translation></message>
    <message><source>The portal does not answer</source><translation>ポータルが応答しません</translation></message>
    <message><source>The portal names no token service</source><translation>ポータルにトークン サービスが指定されていません</translation></message>
    <message><source>The portal's token service is not secure</source><translation>ポータルのトークン サービスは安全ではありません</translation></message>
    <message><source>The portal sent no token</source><translation>ポータルからトークンが送信されませんでした</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>%1 にサインインしています</translation></message>
    <message><source>Sign in to %1</source><translation>%1 にサインイン</translation></message>
    <message><source>Username</source><translation>ユーザー名</translation></message>
    <message><source>Password</source><translation>パスワード</translation></message>
    <message><source>Remember me</source><translation>ユーザー名を記憶する</translation></message>
    <message><source>Signing In</source><translation>サインインしています</translation></message>
    <message><source>Sign In</source><translation>サインイン</translation></message>
    <message><source>Cancel</source><translation>キャンセル</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>これはポータルのアドレスではありません</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor を使用するには、Portal for Kartix 10.3.1 にホスト サーバーと Kartix Data Store を構成する必要があります</translation></message>
    <message><source>The portal does not answer</source><translation>ポータルが応答しません</translation></message>
    <message><source>Portals</source><translation>ポータル</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>使用する Kartix ポータルを選択してください</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>Portal for Kartix の URL</translation></message>
    <message><source>Ignore SSL Errors</source><translation>SSL エラーを無視</translation></message>
    <message><source>Add Portal</source><translation>ポータルの追加</translation></message>
</context>
</TS>
