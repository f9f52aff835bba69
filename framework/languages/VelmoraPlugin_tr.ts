<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="tr">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Bağımlılık indiriliyor (%1/%2)<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Flaş</translation></message>
    <message><source>White Balance</source><translation>Beyaz dengesi</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Doygunluk</translation></message>
    <message><source>Sharpening</source><translation>Keskinlik</translation></message>
    <message><source>Orientation</source><translation>Yön</translation></message>
    <message><source>Orientation:</source><translation>Yön:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Otomatik</translation></message>
    <message><source>Off</source><translation>Kapalı</translation></message>
    <message><source>Red Eye</source><translation>Kırmızı göz</translation></message>
    <message><source>Fill</source><translation>Dolgu</translation></message>
    <message><source>Sunlight</source><translation>Güneş ışığı</translation></message>
    <message><source>Cloudy</source><translation>Bulutlu</translation></message>
    <message><source>Tungsten</source><translation>Tungsten</translation></message>
    <message><source>Fluorescent</source><translation>Floresan</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Çekim</translation></message>
    <message><source>No camera was found.</source><translation>Kamera bulunamadı.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Resimler</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Kullanıcı adı veya parola eksik</translation></message>
    <message><source>No portal address</source><translation>Portal adresi yok</translation></message>
    <message><source>The portal was changed</source><translation>Portal değiştirildi</translation></message>
    <message><source>The portal does not answer</source><translation>Portal yanıt vermiyor</translation></message>
    <message><source>The portal names no token service</source><translation>Portal bir belirteç hizmeti belirtmiyor</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Portalın belirteç hizmeti güvenli değil</translation></message>
    <message><source>The portal sent no token</source><translation>Portal belirteç göndermedi</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>%1: oturum açılıyor</translation></message>
    <message><source>Sign in to %1</source><translation>%1: oturum aç</translation></message>
    <message><source>Username</source><translation>Kullanıcı adı</translation></message>
    <message><source>Password</source><translation>Parola</translation></message>
    <message><source>Remember me</source><translation>Beni hatırla</translation></message>
    <message><source>Signing In</source><translation>Oturum açılıyor</translation></message>
    <message><source>Sign In</source><translation>Oturum aç</translation></message>
    <message><source>Cancel</source><translation>İptal</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Bu bir portal adresi değil</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor, Portal for Kartix 10.3.1’in barındırılan bir sunucu ve Kartix Data Store ile yapılandırılmasını gerektirir</translation></message>
    <message><source>The portal does not answer</source><translation>Portal yanıt vermiyor</translation></message>
    <message><source>Portals</source><translation>Portallar</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Etkin Kartix portalınızı seçin</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>Portal for Kartix URL’niz</translation></message>
    <message><source>Ignore SSL Errors</source><translation>SSL hatalarını yoksay</translation></message>
    <message><source>Add Portal</source><translation>Portal ekle</translation></message>
</context>
</TS>
