<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="fr">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Téléchargement de la dépendance %1 sur %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Flash</translation></message>
    <message><source>White Balance</source><translation>Balance des blancs</translation></message>
    <message><source>Contrast</source><translation>Contraste</translation></message>
    <message><source>Saturation</source><translation>Saturation</translation></message>
    <message><source>Sharpening</source><translation>Netteté</translation></message>
    <message><source>Orientation</source><translation>Orientation</translation></message>
    <message><source>Orientation:</source><translation>Orientation:</translation></message>
    <message><source>Camera</source><translation>Appareil photo</translation></message>
    <message><source>Auto</source><translation>Auto</translation></message>
    <message><source>Off</source><translation>Désactivé</translation></message>
    <message><source>Red Eye</source><translation>Yeux rouges</translation></message>
    <message><source>Fill</source><translation>Flash d'appoint</translation></message>
    <message><source>Sunlight</source><translation>Ensoleillé</translation></message>
    <message><source>Cloudy</source><translation>Nuageux</translation></message>
    <message><source>Tungsten</source><translation>Tungstène</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescent</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Prise de vue</translation></message>
    <message><source>No camera was found.</source><translation>Aucun appareil photo n’a été trouvé.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Images</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Nom d’utilisateur ou mot de passe manquant</translation></message>
    <message><source>No portal address</source><translation>Aucune adresse de portail</translation></message>
    <message><source>The portal was changed</source><translation>Le portail a été changé</translation></message>
    <message><source>The portal does not answer</source><translation>Le portail ne répond pas</translation></message>
    <message><source>The portal names no token service</source><translation>Le portail n’indique aucun service de jetons</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Le service de jetons du portail n’est pas sécurisé</translation></message>
    <message><source>The portal sent no token</source><translation>Le portail n’a pas envoyé de jeton</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Connexion à %1 en cours</translation></message>
    <message><source>Sign in to %1</source><translation>Se connecter à %1</translation></message>
    <message><source>Username</source><translation>Nom d’utilisateur</translation></message>
    <message><source>Password</source><translation>Mot de passe</translation></message>
    <message><source>Remember me</source><translation>Se souvenir de moi</translation></message>
    <message><source>Signing In</source><translation>Connexion en cours</translation></message>
    <message><source>Sign In</source><translation>Se connecter</translation></message>
    <message><source>Cancel</source><translation>Annuler</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Ce n’est pas l’adresse d’un portail</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor exige que Portal for Kartix 10.3.1 soit configuré avec un serveur hébergé et Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Le portail ne répond pas</translation></message>
    <message><source>Portals</source><translation>Portails</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Sélectionnez votre portail Kartix actif</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>URL de votre Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Ignorer les erreurs SSL</translation></message>
    <message><source>Add Portal</source><translation>Ajouter un portail</translation></message>
</context>
</TS>
