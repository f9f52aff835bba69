<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="it">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Download della dipendenza %1 di %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Flash</translation></message>
    <message><source>White Balance</source><translation>Bilanciamento del bianco</translation></message>
    <message><source>Contrast</source><translation>Contrasto</translation></message>
    <message><source>Saturation</source><translation>Saturazione</translation></message>
    <message><source>Sharpening</source><translation>Nitidezza</translation></message>
    <message><source>Orientation</source><translation>Orientamento</translation></message>
    <message><source>Orientation:</source><translation>Orientamento:</translation></message>
    <message><source>Camera</source><translation>Fotocamera</translation></message>
    <message><source>Auto</source><translation>Automatico</translation></message>
    <message><source>Off</source><translation>Spento</translation></message>
    <message><source>Red Eye</source><translation>Occhi rossi</translation></message>
    <message><source>Fill</source><translation>Riempimento</translation></message>
    <message><source>Sunlight</source><translation>Luce solare</translation></message>
    <message><source>Cloudy</source><translation>Nuvoloso</translation></message>
    <message><source>Tungsten</source><translation>Tungsteno</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescente</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Scatto</translation></message>
    <message><source>No camera was found.</source><translation>Nessuna fotocamera trovata.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Immagini</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Nome utente o password mancante</translation></message>
    <message><source>No portal address</source><translation>Nessun indirizzo del portale</translation></message>
    <message><source>The portal was changed</source><translation>Il portale è stato cambiato</translation></message>
    <message><source>The portal does not answer</source><translation>Il portale non risponde</translation></message>
    <message><source>The portal names no token service</source><translation>Il portale non indica alcun servizio di token</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Il servizio di token del portale non è sicuro</translation></message>
    <message><source>The portal sent no token</source><translation>Il portale non ha inviato alcun token</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Accesso a %1 in corso</translation></message>
    <message><source>Sign in to %1</source><translation>Accedi a %1</translation></message>
    <message><source>Username</source><translation>Nome utente</translation></message>
    <message><source>Password</source><translation>Password</translation></message>
    <message><source>Remember me</source><translation>Ricordami</translation></message>
    <message><source>Signing In</source><translation>Accesso in corso</translation></message>
    <message><source>Sign In</source><translation>Accedi</translation></message>
    <message><source>Cancel</source><translation>Annulla</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Questo non è l’indirizzo di un portale</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor richiede che Portal for Kartix 10.3.1 sia configurato con un server ospitato e Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Il portale non risponde</translation></message>
    <message><source>Portals</source><translation>Portali</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Seleziona il tuo portale Kartix attivo</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>URL del tuo Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Ignora errori SSL</translation></message>
    <message><source>Add Portal</source><translation>Aggiungi portale</translation></message>
</context>
</TS>
