<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="pl">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Pobieranie zależności %1 z %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Lampa błyskowa</translation></message>
    <message><source>White Balance</source><translation>Balans bieli</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Nasycenie</translation></message>
    <message><source>Sharpening</source><translation>Wyostrzanie</translation></message>
    <message><source>Orientation</source><translation>Orientacja</translation></message>
    <message><source>Orientation:</source><translation>Orientacja:</translation></message>
    <message><source>Camera</source><translation>Aparat</translation></message>
    <message><source>Auto</source><translation>Automatycznie</translation></message>
    <message><source>Off</source><translation>Wyłączona</translation></message>
    <message><source>Red Eye</source><translation>Czerwone oczy</translation></message>
    <message><source>Fill</source><translation>Błysk dopełniający</translation></message>
    <message><source>Sunlight</source><translation>Światło słoneczne</translation></message>
    <message><source>Cloudy</source><translation>Pochmurno</translation></message>
    <message><source>Tungsten</source><translation>Światło żarowe</translation></message>
    <message><source>Fluorescent</source><translation>Świetlówka</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Zdjęcie</translation></message>
    <message><source>No camera was found.</source><translation>Nie znaleziono aparatu.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Obrazy</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Brak nazwy użytkownika lub hasła</translation></message>
    <message><source>No portal address</source><translation>Brak adresu portalu</translation></message>
    <message><source>The portal was changed</source><translation>Portal został zmieniony</translation></message>
    <message><source>The portal does not answer</source><translation>Portal nie odpowiada</translation></message>
    <message><source>The portal names no token service</source><translation>Portal nie wskazuje usługi tokenów</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Usługa tokenów portalu nie jest bezpieczna</translation></message>
    <message><source>The portal sent no token</source><translation>Portal nie wysłał tokena</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Logowanie do %1</translation></message>
    <message><source>Sign in to %1</source><translation>Zaloguj się do %1</translation></message>
    <message><source>Username</source><translation>Nazwa użytkownika</translation></message>
    <message><source>Password</source><translation>Hasło</translation></message>
    <message><source>Remember me</source><translation>Zapamiętaj mnie</translation></message>
    <message><source>Signing In</source><translation>Logowanie</translation></message>
    <message><source>Sign In</source><translation>Zaloguj się</translation></message>
    <message><source>Cancel</source><translation>Anuluj</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>To nie jest adres portalu</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor wymaga, aby Portal for Kartix 10.3.1 był skonfigurowany z serwerem hostowanym i Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Portal nie odpowiada</translation></message>
    <message><source>Portals</source><translation>Portale</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Wybierz aktywny portal Kartix</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>Adres URL Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Ignoruj błędy SSL</translation></message>
    <message><source>Add Portal</source><translation>Dodaj portal</translation></message>
</context>
</TS>
