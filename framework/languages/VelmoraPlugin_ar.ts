<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ar">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>جارٍ تنزيل التبعية %1 من %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>الفلاش</translation></message>
    <message><source>White Balance</source><translation>توازن اللون الأبيض</translation></message>
    <message><source>Contrast</source><translation>التباين</translation></message>
    <message><source>Saturation</source><translation>التشبع</translation></message>
    <message><source>Sharpening</source><translation>الحدة</translation></message>
    <message><source>Orientation</source><translation>الاتجاه</translation></message>
    <message><source>Orientation:</source><translation>الاتجاه:</translation></message>
    <message><source>Camera</source><translation>الكاميرا</translation></message>
    <message><source>Auto</source><translation>تلقائي</translation></message>
    <message><source>Off</source><translation>إيقاف</translation></message>
    <message><source>Red Eye</source><translation>العين الحمراء</translation></message>
    <message><source>Fill</source><translation>فلاش تكميلي</translation></message>
    <message><source>Sunlight</source><translation>ضوء الشمس</translation></message>
    <message><source>Cloudy</source><translation>غائم</translation></message>
    <message><source>Tungsten</source><translation>تنجستن</translation></message>
    <message><source>Fluorescent</source><translation>فلوريسنت</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>التقاط</translation></message>
    <message><source>No camera was found.</source><translation>لم يتم العثور على كاميرا.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>الصور</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>اسم المستخدم أو كلمة المرور مفقودة</translation></message>
    <message><source>No portal address</source><translation>لا يوجد عنوان للبوابة</translation></message>
    <message><source>The portal was changed</source><translation>تم تغيير البوابة</translation></message>
    <message><source>The portal does not answer</source><translation>البوابة لا تستجيب</translation></message>
    <message><source>The portal names no token service</source><translation>لا تحدد البوابة خدمة للرموز المميزة</translation></message>
    <message><source>The portal's token service is not secure</source><translation>خدمة الرموز المميزة في البوابة غير آمنة</translation></message>
    <message><source>The portal sent no token</source><translation>لم ترسل البوابة رمزًا مميزًا</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>جارٍ تسجيل الدخول إلى %1</translation></message>
    <message><source>Sign in to %1</source><translation>تسجيل الدخول إلى %1</translation></message>
    <message><source>Username</source><translation>اسم المستخدم</translation></message>
    <message><source>Password</source><translation>كلمة المرور</translation></message>
    <message><source>Remember me</source><translation>تذكرني</translation></message>
    <message><source>Signing In</source><translation>جارٍ تسجيل الدخول</translation></message>
    <message><source>Sign In</source><translation>تسجيل الدخول</translation></message>
    <message><source>Cancel</source><translation>إلغاء</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>هذا ليس عنوان بوابة</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>يتطلب Quenfor أن يكون Portal for Kartix 10.3.1 مُعدًّا مع خادم مستضاف وKartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>البوابة لا تستجيب</translation></message>
    <message><source>Portals</source><translation>البوابات</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>حدد بوابة Kartix النشطة</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>عنوان URL لبوابة Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>تجاهل أخطاء SSL</translation></message>
    <message><source>Add Portal</source><translation>إضافة بوابة</translation></message>
</context>
</TS>
