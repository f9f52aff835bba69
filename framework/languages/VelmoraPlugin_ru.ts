<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ru">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Загрузка зависимости %1 из %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Вспышка</translation></message>
    <message><source>White Balance</source><translation>Баланс белого</translation></message>
    <message><source>Contrast</source><translation>Контраст</translation></message>
    <message><source>Saturation</source><translation>Насыщенность</translation></message>
    <message><source>Sharpening</source><translation>Резкость</translation></message>
    <message><source>Orientation</source><translation>Ориентация</translation></message>
    <message><source>Orientation:</source><translation>Ориентация:</translation></message>
    <message><source>Camera</source><translation>Камера</translation></message>
    <message><source>Auto</source><translation>Авто</translation></message>
    <message><source>Off</source><translation>Выкл.</translation></message>
    <message><source>Red Eye</source><translation>Красные глаза</translation></message>
    <message><source>Fill</source><translation>Заполняющая</translation></message>
    <message><source>Sunlight</source><translation>Солнечно</translation></message>
    <message><source>Cloudy</source><translation>Облачно</translation></message>
    <message><source>Tungsten</source><translation>Лампа накаливания</translation></message>
    <message><source>Fluorescent</source><translation>Люминесцентная лампа</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Съёмка</translation></message>
    <message><source>No camera was found.</source><translation>Камера не найдена.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Изображения</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Не указано имя пользователя или пароль</translation></message>
    <message><source>No portal address</source><translation>Нет адреса портала</translation></message>
    <message><source>The portal was changed</source><translation>Портал был изменён</translation></message>
    <message><source>The portal does not answer</source><translation>Портал не отвечает</translation></message>
    <message><source>The portal names no token service</source><translation>Портал не указывает службу токенов</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Служба токенов портала не защищена</translation></message>
    <message><source>The portal sent no token</source><translation>Портал не прислал токен</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Выполняется вход в %1</translation></message>
    <message><source>Sign in to %1</source><translation>Вход в %1</translation></message>
    <message><source>Username</source><translation>Имя пользователя</translation></message>
    <message><source>Password</source><translation>Пароль</translation></message>
    <message><source>Remember me</source><translation>Запомнить меня</translation></message>
    <message><source>Signing In</source><translation>Выполняется вход</translation></message>
    <message><source>Sign In</source><translation>Войти</translation></message>
    <message><source>Cancel</source><translation>Отмена</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Это не адрес портала</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Для Quenfor необходимо, чтобы Portal for Kartix 10.3.1 был настроен с хост-сервером и Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Портал не отвечает</translation></message>
    <message><source>Portals</source><translation>Порталы</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Выберите активный портал Kartix</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>URL вашего Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Игнорировать ошибки SSL</translation></message>
    <message><source>Add Portal</source><translation>Добавить портал</translation></message>
</context>
</TS>
