<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ja">
<context>
    <name>FeatureSheet</name>
    <message><source>%1 of %2 here. Tap there again for the next.</source><translation>ここの%2件中%1件目。もう一度タップすると次を表示します。</translation></message>
    <message><source>Change</source><translation>変更</translation></message>
    <message><source>Delete</source><translation>削除</translation></message>
    <message><source>Delete for good</source><translation>完全に削除</translation></message>
    <message><source>The observation cannot be deleted.</source><translation>観察記録を削除できません。</translation></message>
    <message><source>Give to the team</source><translation>チームに渡す</translation></message>
    <message><source>The team cannot take this observation.</source><translation>チームはこの観察記録を受け取れません。</translation></message>
    <message><source>Save or discard your change first.</source><translation>先に変更を保存するか、破棄してください。</translation></message>
</context>
<context>
    <name>ObservationSheet</name>
    <message><source>Choose what it is.</source><translation>種類を選んでください。</translation></message>
    <message><source>The photo cannot be read.</source><translation>写真を読み込めません。</translation></message>
    <message><source>The observation cannot be saved.</source><translation>観察記録を保存できません。</translation></message>
    <message><source>Saved</source><translation>保存しました</translation></message>
    <message><source>New observation</source><translation>新しい観察記録</translation></message>
    <message><source>Tap the map to move the pin.</source><translation>地図をタップするとピンが移動します。</translation></message>
    <message><source>To my position</source><translation>現在地へ</translation></message>
    <message><source>What do you see?</source><translation>何が見えますか？</translation></message>
    <message><source>Camera</source><translation>カメラ</translation></message>
    <message><source>Starting…</source><translation>起動中…</translation></message>
    <message><source>Photos</source><translation>写真</translation></message>
    <message><source>For the team</source><translation>チーム用</translation></message>
    <message><source>Save</source><translation>保存</translation></message>
    <message><source>Saved, but without the photo</source><translation>写真以外を保存しました</translation></message>
    <message><source>Saved, but a photo could not be removed</source><translation>保存しましたが、写真を1枚削除できませんでした</translation></message>
    <message><source>Change the observation</source><translation>観察記録の変更</translation></message>
    <message><source>This observation has been deleted. Save yours as a new one, or discard it.</source><translation>この観察記録は削除されています。新しい観察記録として保存するか、破棄してください。</translation></message>
    <message><source>The team's observation is not here. Save yours as a new one, or discard it.</source><translation>チームの観察記録はここにありません。あなたの記録を新しく保存するか、破棄してください。</translation></message>
    <message><source>Discard</source><translation>破棄</translation></message>
    <message><source>Discard for good</source><translation>完全に破棄</translation></message>
    <message><source>Saved for the team</source><translation>チーム用に保存しました</translation></message>
    <message><source>Saved on this device only</source><translation>この端末にのみ保存しました</translation></message>
    <message><source>The time cannot be read. An example: %1</source><translation>時刻を読み取れません。例: %1</translation></message>
    <message><source>You are %1 from the pin.</source><translation>ピンから%1離れています。</translation></message>
    <message><source>Move it here</source><translation>ここに移動</translation></message>
    <message><source>Also unfinished:</source><translation>ほかに未完了の記録:</translation></message>
    <message><source>The pin is where you were at %1. Tap the map to move it.</source><translation>ピンは%1時点の現在地にあります。地図をタップすると移動します。</translation></message>
</context>
<context>
    <name>PlaceSheet</name>
    <message><source>Directions</source><translation>ルート</translation></message>
    <message><source>Observation here</source><translation>ここに観察記録</translation></message>
    <message><source>%1 min by car · %2</source><translation>車で %1 分 · %2</translation></message>
    <message><source>Directions need your position, which is not known yet.</source><translation>ルートには現在地が必要ですが、現在地はまだ不明です。</translation></message>
    <message><source>Directions need your position, which is switched off. Tap the circle on the map.</source><translation>ルートには現在地が必要ですが、現在地はオフです。地図上の丸いボタンをタップしてください。</translation></message>
    <message><source>End</source><translation>終了</translation></message>
    <message><source>You are off the route</source><translation>ルートから外れています</translation></message>
    <message><source>New route</source><translation>新しいルート</translation></message>
    <message><source>You have arrived</source><translation>目的地に到着しました</translation></message>
    <message><source>The way by car ends %1 from the goal.</source><translation>車で行けるのは、目的地から%1の地点までです。</translation></message>
</context>
<context>
    <name>Router</name>
    <message><source>your position</source><translation>現在地</translation></message>
    <message><source>en</source><translation>ja</translation></message>
</context>
<context>
    <name>SearchBar</name>
    <message><source>Address, place or coordinates</source><translation>住所、場所、または座標</translation></message>
    <message><source>Nothing found</source><translation>見つかりませんでした</translation></message>
    <message><source>Clear</source><translation>消去</translation></message>
    <message><source>Not found here: %1</source><translation>ここでは見つかりません：%1</translation></message>
    <message><source>%1 was not found. This is %2.</source><translation>%1は見つかりませんでした。これは%2です。</translation></message>
    <message><source>The house number was not found.</source><translation>番地が見つかりませんでした。</translation></message>
    <message><source>%1 from the middle of the map</source><translation>地図の中央から%1</translation></message>
    <message><source>farther north</source><translation>北側</translation></message>
    <message><source>farther south</source><translation>南側</translation></message>
    <message><source>farther east</source><translation>東側</translation></message>
    <message><source>farther west</source><translation>西側</translation></message>
    <message><source>The place of this house number is estimated.</source><translation>この番地の位置は推定です。</translation></message>
    <message><source>Older observations</source><translation>以前の観察記録</translation></message>
</context>
<context>
    <name>Sheet</name>
    <message><source>Near %1</source><translation>%1 付近</translation></message>
    <message><source>Close</source><translation>閉じる</translation></message>
    <message><source>%1 m</source><translation>%1 m</translation></message>
    <message><source>%1 km</source><translation>%1 km</translation></message>
</context>
<context>
    <name>SureButton</name>
    <message><source>Keep</source><translation>残す</translation></message>
</context>
<context>
    <name>Team</name>
    <message><source>The team's observations are on the map.</source><translation>チームの観察記録を地図に表示しました。</translation></message>
    <message><source>%1 (deleted)</source><translation>%1(削除済み)</translation></message>
    <message><source>A photo of %1</source><translation>%1 の写真</translation></message>
    <message><source>Synced, but the service has refused some edits.</source><translation>同期しましたが、一部の編集がサービスに拒否されました。</translation></message>
    <message><source>Synced.</source><translation>同期しました。</translation></message>
    <message><source>%1 cannot be deleted.</source><translation>%1 を削除できません。</translation></message>
    <message><source>The service wants a sign-in where your password does not go. Ask for its right address.</source><translation>サービスは、パスワードの送信先ではない場所でのサインインを求めています。正しいアドレスをお問い合わせください。</translation></message>
    <message><source>The service does not accept this user and password.</source><translation>このユーザー名とパスワードはサービスに受け付けられませんでした。</translation></message>
    <message><source>The service is out of order, or not at this address.</source><translation>サービスに障害があるか、このアドレスにはありません。</translation></message>
    <message><source>The service wants to know who you are.</source><translation>このサービスにはサインインが必要です。</translation></message>
    <message><source>The service has refused this: %1</source><translation>サービスに拒否されました: %1</translation></message>
    <message><source>The connection broke off. Please try again.</source><translation>接続が切れました。もう一度お試しください。</translation></message>
    <message><source>There is no secure connection to %1.</source><translation>%1 に安全に接続できません。</translation></message>
    <message><source>%1 cannot be reached. Check the connection and the address.</source><translation>%1 に接続できません。接続とアドレスを確認してください。</translation></message>
    <message><source>The answer is of no use. Check the address, whether the network wants a sign-in of its own, and whether this device is full.</source><translation>応答を利用できません。アドレス、ネットワーク独自のサインイン、この端末の空き容量を確認してください。</translation></message>
    <message><source>It could not be sent. Change it again, then sync.</source><translation>送信できませんでした。もう一度変更してから同期してください。</translation></message>
    <message><source>The photo cannot be read.</source><translation>写真を読み込めません。</translation></message>
</context>
<context>
    <name>TeamSheet</name>
    <message><source>Undo</source><translation>元に戻す</translation></message>
    <message><source>Undo all</source><translation>すべて元に戻す</translation></message>
    <message><source>Undo for good</source><translation>本当に元に戻す</translation></message>
    <message><source>Cancel</source><translation>キャンセル</translation></message>
    <message><source>Show</source><translation>表示</translation></message>
    <message><source>Discard</source><translation>破棄</translation></message>
    <message><source>Team</source><translation>チーム</translation></message>
    <message><source>To share observations with colleagues, ask your office for the address of the team's feature service.</source><translation>同僚と観察記録を共有するには、チームのフィーチャ サービスのアドレスを職場に問い合わせてください。</translation></message>
    <message><source>Your own stay on this device until you open one and tap “Give to the team”.</source><translation>自分の観察記録は、開いて「チームに渡す」をタップするまでこの端末に残ります。</translation></message>
    <message><source>Some of your edits have not been sent yet.</source><translation>まだ送信されていない編集があります。</translation></message>
    <message><source>Sync</source><translation>同期</translation></message>
    <message><source>Download</source><translation>ダウンロード</translation></message>
    <message><source>User</source><translation>ユーザー</translation></message>
    <message><source>Password</source><translation>パスワード</translation></message>
    <message><source>Sign in</source><translation>サインイン</translation></message>
    <message><source>Signed in as %1</source><translation>%1 としてサインイン中</translation></message>
    <message><source>Sign out</source><translation>サインアウト</translation></message>
    <message><source>Leave the team? The edits that have not been sent will be lost.</source><translation>チームから離れますか？ まだ送信していない編集内容は失われます。</translation></message>
    <message><source>Leave the team? Its observations will go from this device.</source><translation>チームから離れますか？ チームの観察記録はこの端末から消えます。</translation></message>
    <message><source>Changes that you have begun stay, with their notes, until you discard them.</source><translation>始めた変更は、破棄するまでメモとともに残ります。</translation></message>
    <message><source>Leave</source><translation>離れる</translation></message>
    <message><source>Leave …</source><translation>離れる…</translation></message>
    <message><source>Stay</source><translation>とどまる</translation></message>
    <message><source>Discard for good</source><translation>完全に破棄</translation></message>
    <message><source>There is nothing to send.</source><translation>送信するものはありません。</translation></message>
    <message><source>A colleague has deleted an observation, but your change of it is kept:</source><translation>観察記録がほかの人に削除されましたが、あなたの変更は残っています:</translation></message>
    <message><source>The team's observations are not here, but your change of one is kept:</source><translation>チームの観察記録はここにありませんが、あなたの変更は残っています:</translation></message>
    <message><source>If two people change the same observation, the one who syncs last wins.</source><translation>同じ観察記録を二人が変更した場合は、最後に同期した内容が残ります。</translation></message>
    <message><source>Send again</source><translation>もう一度送信</translation></message>
    <message><source>Before changes and deletions can be undone, what is new must be sent or discarded.</source><translation>変更と削除を元に戻すには、先に新しいものを送信するか破棄してください。</translation></message>
</context>
<context>
    <name>main</name>
    <message><source>The town cannot be copied to %1</source><translation>町のデータを %1 にコピーできません</translation></message>
    <message><source>The disk is full: it lacks %1 MB.</source><translation>ディスクがいっぱいです。あと %1 MB 必要です。</translation></message>
    <message><source>Nothing can be written there.</source><translation>そこには書き込めません。</translation></message>
    <message><source>Grid</source><translation>グリッド</translation></message>
    <message><source>Team</source><translation>チーム</translation></message>
    <message><source>Add an observation</source><translation>観察記録を追加</translation></message>
    <message><source>%1 is not on this map</source><translation>%1 はこの地図の範囲外です</translation></message>
    <message><source>Deleted</source><translation>削除しました</translation></message>
    <message><source>Your observation is kept. To go on with it, tap “+”.</source><translation>観察記録は保持されています。続けるには「+」をタップしてください。</translation></message>
    <message><source>Your change is kept. To go on with it, tap “Change” there.</source><translation>変更は残っています。続けるには、その観察記録で「変更」をタップしてください。</translation></message>
    <message><source>Directions</source><translation>ルート</translation></message>
    <message><source>Your position is not known yet. The map goes there once it is.</source><translation>現在地はまだ不明です。わかり次第、地図が移動します。</translation></message>
    <message><source>No way there was found</source><translation>そこへの道は見つかりませんでした</translation></message>
    <message><source>The team gets it with the next sync</source><translation>次回の同期でチームに送られます</translation></message>
    <message><source>Your observation is kept. To go on with it, tap “Team”.</source><translation>観察記録は保持されています。続けるには「チーム」をタップしてください。</translation></message>
    <message><source>Team: some of your edits have not been sent yet</source><translation>チーム: 未送信の変更があります</translation></message>
    <message><source>You are off the route</source><translation>ルートから外れています</translation></message>
</context>
<context>
    <name>data</name>
    <message><source>Observations</source><translation>観察記録</translation></message>
    <message><source>Places</source><translation>場所</translation></message>
    <message><source>Buildings</source><translation>建物</translation></message>
    <message><source>Kind</source><translation>種類</translation></message>
    <message><source>Name</source><translation>名前</translation></message>
    <message><source>Street</source><translation>通り</translation></message>
    <message><source>Number</source><translation>番地</translation></message>
    <message><source>Seen</source><translation>日時</translation></message>
    <message><source>Note</source><translation>メモ</translation></message>
    <message><source>Tree</source><translation>木</translation></message>
    <message><source>Bird</source><translation>鳥</translation></message>
    <message><source>Damage</source><translation>破損</translation></message>
    <message><source>Food</source><translation>飲食</translation></message>
    <message><source>Health</source><translation>医療</translation></message>
    <message><source>Transport</source><translation>交通</translation></message>
    <message><source>Shop</source><translation>店</translation></message>
    <message><source>Sight</source><translation>名所</translation></message>
    <message><source>Service</source><translation>サービス</translation></message>
    <message><source>Landmark</source><translation>ランドマーク</translation></message>
    <message><source>Building</source><translation>建物</translation></message>
</context>
<context>
    <name>notes</name>
    <message><source>Old oak on the rampart</source><translation>城壁の上の古いオーク</translation></message>
    <message><source>Coots off the shore</source><translation>岸辺の沖にいるオオバン</translation></message>
    <message><source>Loose paving stones</source><translation>ぐらつく敷石</translation></message>
</context>
<context>
    <name>TownMap</name>
    <message><source>Your position was last known at %1.</source><translation>現在地は %1 以降、更新されていません。</translation></message>
    <message><source>Your position is not on this map, so the pin is in the middle.</source><translation>現在地はこの地図の外にあるため、ピンは中央にあります。</translation></message>
    <message><source>Your position is not known, so the pin is in the middle of the map.</source><translation>現在地が不明なため、ピンは地図の中央にあります。</translation></message>
</context>
</TS>
