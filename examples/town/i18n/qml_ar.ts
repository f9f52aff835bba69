<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ar">
<context>
    <name>FeatureSheet</name>
    <message><source>%1 of %2 here. Tap there again for the next.</source><translation>%1 من %2 هنا. انقر هناك مجددًا لعرض التالي.</translation></message>
    <message><source>Change</source><translation>تعديل</translation></message>
    <message><source>Delete</source><translation>حذف</translation></message>
    <message><source>Delete for good</source><translation>حذف نهائي</translation></message>
    <message><source>The observation cannot be deleted.</source><translation>تعذّر حذف الملاحظة.</translation></message>
    <message><source>Give to the team</source><translation>تسليم للفريق</translation></message>
    <message><source>The team cannot take this observation.</source><translation>لا يستطيع الفريق استلام هذه الملاحظة.</translation></message>
    <message><source>Save or discard your change first.</source><translation>احفظ تغييرك أو تجاهله أولاً.</translation></message>
</context>
<context>
    <name>ObservationSheet</name>
    <message><source>Choose what it is.</source><translation>اختر ما هو.</translation></message>
    <message><source>The photo cannot be read.</source><translation>تتعذّر قراءة الصورة.</translation></message>
    <message><source>The observation cannot be saved.</source><translation>يتعذّر حفظ الملاحظة.</translation></message>
    <message><source>Saved</source><translation>تم الحفظ</translation></message>
    <message><source>New observation</source><translation>ملاحظة جديدة</translation></message>
    <message><source>Tap the map to move the pin.</source><translation>انقر على الخريطة لتحريك الدبوس.</translation></message>
    <message><source>To my position</source><translation>إلى موقعي</translation></message>
    <message><source>What do you see?</source><translation>ماذا ترى؟</translation></message>
    <message><source>Camera</source><translation>الكاميرا</translation></message>
    <message><source>Starting…</source><translation>جارٍ التشغيل…</translation></message>
    <message><source>Photos</source><translation>الصور</translation></message>
    <message><source>For the team</source><translation>للفريق</translation></message>
    <message><source>Save</source><translation>حفظ</translation></message>
    <message><source>Saved, but without the photo</source><translation>تم الحفظ، لكن بدون الصورة</translation></message>
    <message><source>Saved, but a photo could not be removed</source><translation>تم الحفظ، لكن تعذّرت إزالة صورة</translation></message>
    <message><source>Change the observation</source><translation>تعديل الملاحظة</translation></message>
    <message><source>This observation has been deleted. Save yours as a new one, or discard it.</source><translation>حُذفت هذه الملاحظة. احفظ ملاحظتك كملاحظة جديدة أو تجاهلها.</translation></message>
    <message><source>The team's observation is not here. Save yours as a new one, or discard it.</source><translation>ملاحظة الفريق ليست هنا. احفظ ملاحظتك كملاحظة جديدة أو تجاهلها.</translation></message>
    <message><source>Discard</source><translation>تجاهل</translation></message>
    <message><source>Discard for good</source><translation>تجاهل نهائي</translation></message>
    <message><source>Saved for the team</source><translation>تم الحفظ للفريق</translation></message>
    <message><source>Saved on this device only</source><translation>تم الحفظ على هذا الجهاز فقط</translation></message>
    <message><source>The time cannot be read. An example: %1</source><translation>لا يمكن قراءة الوقت. مثال: %1</translation></message>
    <message><source>You are %1 from the pin.</source><translation>أنت على بُعد %1 من الدبوس.</translation></message>
    <message><source>Move it here</source><translation>انقله إلى هنا</translation></message>
    <message><source>Also unfinished:</source><translation>غير مكتملة أيضًا:</translation></message>
    <message><source>The pin is where you were at %1. Tap the map to move it.</source><translation>الدبوس في موقعك عند %1. انقر على الخريطة لتحريكه.</translation></message>
</context>
<context>
    <name>PlaceSheet</name>
    <message><source>Directions</source><translation>الاتجاهات</translation></message>
    <message><source>Observation here</source><translation>ملاحظة هنا</translation></message>
    <message><source>%1 min by car · %2</source><translation>%1 دقيقة بالسيارة · %2</translation></message>
    <message><source>Directions need your position, which is not known yet.</source><translation>تحتاج الاتجاهات إلى موقعك، وهو غير معروف بعد.</translation></message>
    <message><source>Directions need your position, which is switched off. Tap the circle on the map.</source><translation>تحتاج الاتجاهات إلى موقعك، وهو متوقف. انقر على الدائرة على الخريطة.</translation></message>
    <message><source>End</source><translation>إنهاء</translation></message>
    <message><source>You are off the route</source><translation>لقد خرجت عن المسار</translation></message>
    <message><source>New route</source><translation>مسار جديد</translation></message>
    <message><source>You have arrived</source><translation>لقد وصلت</translation></message>
    <message><source>The way by car ends %1 from the goal.</source><translation>ينتهي الطريق بالسيارة على بُعد %1 من الوجهة.</translation></message>
</context>
<context>
    <name>Router</name>
    <message><source>your position</source><translation>موقعك</translation></message>
    <message><source>en</source><translation>ar</translation></message>
</context>
<context>
    <name>SearchBar</name>
    <message><source>Address, place or coordinates</source><translation>عنوان أو مكان أو إحداثيات</translation></message>
    <message><source>Nothing found</source><translation>لم يُعثر على شيء</translation></message>
    <message><source>Clear</source><translation>مسح</translation></message>
    <message><source>Not found here: %1</source><translation>لم يُعثر هنا على: %1</translation></message>
    <message><source>%1 was not found. This is %2.</source><translation>لم يُعثر على %1. هذا هو %2.</translation></message>
    <message><source>The house number was not found.</source><translation>لم يُعثر على رقم المنزل.</translation></message>
    <message><source>%1 from the middle of the map</source><translation>%1 من وسط الخريطة</translation></message>
    <message><source>farther north</source><translation>أبعد شمالًا</translation></message>
    <message><source>farther south</source><translation>أبعد جنوبًا</translation></message>
    <message><source>farther east</source><translation>أبعد شرقًا</translation></message>
    <message><source>farther west</source><translation>أبعد غربًا</translation></message>
    <message><source>The place of this house number is estimated.</source><translation>موضع رقم المنزل هذا تقديري.</translation></message>
    <message><source>Older observations</source><translation>ملاحظات أقدم</translation></message>
</context>
<context>
    <name>Sheet</name>
    <message><source>Near %1</source><translation>بالقرب من %1</translation></message>
    <message><source>Close</source><translation>إغلاق</translation></message>
    <message><source>%1 m</source><translation>%1 م</translation></message>
    <message><source>%1 km</source><translation>%1 كم</translation></message>
</context>
<context>
    <name>SureButton</name>
    <message><source>Keep</source><translation>إبقاء</translation></message>
</context>
<context>
    <name>Team</name>
    <message><source>The team's observations are on the map.</source><translation>ملاحظات الفريق موجودة على الخريطة.</translation></message>
    <message><source>%1 (deleted)</source><translation>%1 (محذوف)</translation></message>
    <message><source>A photo of %1</source><translation>صورة لـ %1</translation></message>
    <message><source>Synced, but the service has refused some edits.</source><translation>تمت المزامنة، لكن الخدمة رفضت بعض التعديلات.</translation></message>
    <message><source>Synced.</source><translation>تمت المزامنة.</translation></message>
    <message><source>%1 cannot be deleted.</source><translation>تعذّر حذف %1.</translation></message>
    <message><source>The service wants a sign-in where your password does not go. Ask for its right address.</source><translation>تطلب الخدمة تسجيل الدخول في موضع لا تُرسَل إليه كلمة مرورك. اسأل عن عنوانها الصحيح.</translation></message>
    <message><source>The service does not accept this user and password.</source><translation>لا تقبل الخدمة اسم المستخدم أو كلمة المرور.</translation></message>
    <message><source>The service is out of order, or not at this address.</source><translation>الخدمة معطّلة أو ليست على هذا العنوان.</translation></message>
    <message><source>The service wants to know who you are.</source><translation>تطلب الخدمة تسجيل الدخول.</translation></message>
    <message><source>The service has refused this: %1</source><translation>رفضت الخدمة ذلك: %1</translation></message>
    <message><source>The connection broke off. Please try again.</source><translation>انقطع الاتصال. حاول مرة أخرى.</translation></message>
    <message><source>There is no secure connection to %1.</source><translation>لا يوجد اتصال آمن بـ %1.</translation></message>
    <message><source>%1 cannot be reached. Check the connection and the address.</source><translation>يتعذّر الوصول إلى %1. تحقّق من الاتصال والعنوان.</translation></message>
    <message><source>The answer is of no use. Check the address, whether the network wants a sign-in of its own, and whether this device is full.</source><translation>لا يمكن استخدام الرد. تحقّق من العنوان، ومما إذا كانت الشبكة تطلب تسجيل دخول خاصًا بها، ومما إذا كان هذا الجهاز ممتلئًا.</translation></message>
    <message><source>It could not be sent. Change it again, then sync.</source><translation>تعذّر إرسالها. عدّلها مرة أخرى ثم زامن.</translation></message>
    <message><source>The photo cannot be read.</source><translation>تعذّرت قراءة الصورة.</translation></message>
</context>
<context>
    <name>TeamSheet</name>
    <message><source>Undo</source><translation>تراجع</translation></message>
    <message><source>Undo all</source><translation>تراجع عن الكل</translation></message>
    <message><source>Undo for good</source><translation>تراجع نهائي</translation></message>
    <message><source>Cancel</source><translation>إلغاء</translation></message>
    <message><source>Show</source><translation>عرض</translation></message>
    <message><source>Discard</source><translation>تجاهل</translation></message>
    <message><source>Team</source><translation>الفريق</translation></message>
    <message><source>To share observations with colleagues, ask your office for the address of the team's feature service.</source><translation>لمشاركة الملاحظات مع زملائك، اسأل مكتبك عن عنوان خدمة المعالم الخاصة بالفريق.</translation></message>
    <message><source>Your own stay on this device until you open one and tap “Give to the team”.</source><translation>تبقى ملاحظاتك الخاصة على هذا الجهاز حتى تفتح إحداها وتنقر على «تسليم للفريق».</translation></message>
    <message><source>Some of your edits have not been sent yet.</source><translation>لم تُرسَل بعض تعديلاتك بعد.</translation></message>
    <message><source>Sync</source><translation>مزامنة</translation></message>
    <message><source>Download</source><translation>تنزيل</translation></message>
    <message><source>User</source><translation>المستخدم</translation></message>
    <message><source>Password</source><translation>كلمة المرور</translation></message>
    <message><source>Sign in</source><translation>تسجيل الدخول</translation></message>
    <message><source>Signed in as %1</source><translation>تم تسجيل الدخول باسم %1</translation></message>
    <message><source>Sign out</source><translation>تسجيل الخروج</translation></message>
    <message><source>Leave the team? The edits that have not been sent will be lost.</source><translation>هل تريد مغادرة الفريق؟ ستُفقد التعديلات التي لم تُرسل بعد.</translation></message>
    <message><source>Leave the team? Its observations will go from this device.</source><translation>هل تريد مغادرة الفريق؟ ستُزال ملاحظاته من هذا الجهاز.</translation></message>
    <message><source>Changes that you have begun stay, with their notes, until you discard them.</source><translation>تبقى التغييرات التي بدأتها مع ملاحظاتها إلى أن تتجاهلها.</translation></message>
    <message><source>Leave</source><translation>مغادرة</translation></message>
    <message><source>Leave …</source><translation>مغادرة…</translation></message>
    <message><source>Stay</source><translation>البقاء</translation></message>
    <message><source>Discard for good</source><translation>تجاهل نهائي</translation></message>
    <message><source>There is nothing to send.</source><translation>لا يوجد ما يُرسل.</translation></message>
    <message><source>A colleague has deleted an observation, but your change of it is kept:</source><translation>حذف أحد الزملاء ملاحظة، لكن تم الاحتفاظ بتعديلك عليها:</translation></message>
    <message><source>The team's observations are not here, but your change of one is kept:</source><translation>ملاحظات الفريق ليست هنا، لكن تم الاحتفاظ بتعديلك على إحداها:</translation></message>
    <message><source>If two people change the same observation, the one who syncs last wins.</source><translation>إذا عدّل شخصان الملاحظة نفسها، فالمعتمد ما تمت مزامنته أخيرًا.</translation></message>
    <message><source>Send again</source><translation>إعادة الإرسال</translation></message>
    <message><source>Before changes and deletions can be undone, what is new must be sent or discarded.</source><translation>لا يمكن التراجع عن التعديلات وعمليات الحذف إلا بعد إرسال كل جديد أو تجاهله.</translation></message>
</context>
<context>
    <name>main</name>
    <message><source>The town cannot be copied to %1</source><translation>يتعذّر نسخ المدينة إلى %1</translation></message>
    <message><source>The disk is full: it lacks %1 MB.</source><translation>القرص ممتلئ: ينقصه %1 ميغابايت.</translation></message>
    <message><source>Nothing can be written there.</source><translation>لا يمكن الكتابة هناك.</translation></message>
    <message><source>Grid</source><translation>الشبكة</translation></message>
    <message><source>Team</source><translation>الفريق</translation></message>
    <message><source>Add an observation</source><translation>إضافة ملاحظة</translation></message>
    <message><source>%1 is not on this map</source><translation>%1 ليس على هذه الخريطة</translation></message>
    <message><source>Deleted</source><translation>حُذفت</translation></message>
    <message><source>Your observation is kept. To go on with it, tap “+”.</source><translation>تم الاحتفاظ بملاحظتك. للمتابعة انقر على «+».</translation></message>
    <message><source>Your change is kept. To go on with it, tap “Change” there.</source><translation>تم الاحتفاظ بتعديلك. للمتابعة، انقر على «تعديل» هناك.</translation></message>
    <message><source>Directions</source><translation>الاتجاهات</translation></message>
    <message><source>Your position is not known yet. The map goes there once it is.</source><translation>موقعك غير معروف بعد. ستنتقل الخريطة إليه حالما يُعرف.</translation></message>
    <message><source>No way there was found</source><translation>لم يُعثر على طريق إلى هناك</translation></message>
    <message><source>The team gets it with the next sync</source><translation>سيحصل عليها الفريق عند المزامنة التالية</translation></message>
    <message><source>Your observation is kept. To go on with it, tap “Team”.</source><translation>تم الاحتفاظ بملاحظتك. للمتابعة انقر على «الفريق».</translation></message>
    <message><source>Team: some of your edits have not been sent yet</source><translation>الفريق: بعض تعديلاتك لم تُرسل بعد</translation></message>
    <message><source>You are off the route</source><translation>لقد خرجت عن المسار</translation></message>
</context>
<context>
    <name>data</name>
    <message><source>Observations</source><translation>الملاحظات</translation></message>
    <message><source>Places</source><translation>الأماكن</translation></message>
    <message><source>Buildings</source><translation>المباني</translation></message>
    <message><source>Kind</source><translation>النوع</translation></message>
    <message><source>Name</source><translation>الاسم</translation></message>
    <message><source>Street</source><translation>الشارع</translation></message>
    <message><source>Number</source><translation>الرقم</translation></message>
    <message><source>Seen</source><translation>وقت المشاهدة</translation></message>
    <message><source>Note</source><translation>ملاحظة</translation></message>
    <message><source>Tree</source><translation>شجرة</translation></message>
    <message><source>Bird</source><translation>طائر</translation></message>
    <message><source>Damage</source><translation>ضرر</translation></message>
    <message><source>Food</source><translation>طعام وشراب</translation></message>
    <message><source>Health</source><translation>صحة</translation></message>
    <message><source>Transport</source><translation>مواصلات</translation></message>
    <message><source>Shop</source><translation>متجر</translation></message>
    <message><source>Sight</source><translation>معلم سياحي</translation></message>
    <message><source>Service</source><translation>خدمة</translation></message>
    <message><source>Landmark</source><translation>معلم بارز</translation></message>
    <message><source>Building</source><translation>مبنى</translation></message>
</context>
<context>
    <name>notes</name>
    <message><source>Old oak on the rampart</source><translation>بلوطة قديمة على السور</translation></message>
    <message><source>Coots off the shore</source><translation>طيور الغرّة قرب الشاطئ</translation></message>
    <message><source>Loose paving stones</source><translation>أحجار رصف مخلخلة</translation></message>
</context>
<context>
    <name>TownMap</name>
    <message><source>Your position was last known at %1.</source><translation>كان موقعك معروفًا آخر مرة في الساعة %1.</translation></message>
    <message><source>Your position is not on this map, so the pin is in the middle.</source><translation>موقعك ليس على هذه الخريطة، لذا الدبوس في الوسط.</translation></message>
    <message><source>Your position is not known, so the pin is in the middle of the map.</source><translation>موقعك غير معروف، لذا فالدبوس في منتصف الخريطة.</translation></message>
</context>
</TS>
