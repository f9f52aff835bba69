/*
 * Tests pictures shown by URL, both through `Image` items in a real engine and by handing ids
 * straight to the provider. The tests create engines with `newEngine`, whose providers last as
 * long as the engine does, so an engine is kept while pictures are asked for. They cover changed
 * pictures, an engine that goes, bad ids, the shrinking of legend pictures, and sources that
 * change and die while another thread loads from them.
 */
#include "runtime_qml/images/qml_image.h"
#include "runtime_qml/images/qml_swatch_provider.h"
#include "runtime_qml/module/module_setup.h"

#include <QBuffer>
#include <QQmlComponent>
#include <QQmlContext>
#include <QTest>

#include <atomic>
#include <thread>

class TestImageSources : public QObject {
    Q_OBJECT

    static std::unique_ptr<QQmlEngine> newEngine() {
        auto engine = std::make_unique<QQmlEngine>();
        QmlUtils::initializeImageProvider(engine.get());
        return engine;
    }

    // The width tells the pictures apart: the tests recognise one by the width that arrives.
    static QImage picture(int width) {
        QImage image(width, 1, QImage::Format_ARGB32);
        image.fill(Qt::red);
        return image;
    }

    // As the engine passes it on.
    static QString idOf(const QUrl& url) {
        return url.toString(QUrl::RemoveScheme | QUrl::RemoveAuthority).mid(1);
    }

    static QImage request(const QString& id) {
        QSize size;
        // Needs a living engine, since the global provider is null without one.
        return QmlImageProvider::global()->requestImage(id, &size, {});
    }

private slots:
    void initTestCase() { QmlUtils::initializeRuntimeLogging(); }

    void changedPictureShowsEvenAfterItsFirstEngineIsGone() {
        QmlImage source;
        QCOMPARE(source.url(), QUrl()); // no provider yet
        auto first = newEngine();
        const auto second = newEngine();
        source.setImage(picture(3));
        // The empty URL above left the source unregistered, so it registers now. The picture was
        // set before that, hence no fragment.
        QVERIFY(source.url().isValid() && !source.url().hasFragment());
        // The first engine takes its provider with it, so the second has to serve a source that
        // was registered earlier.
        first.reset();

        second->rootContext()->setContextProperty("picture", &source);
        QQmlComponent component(second.get());
        component.setData("import QtQuick 2.15; Image { source: picture.url; asynchronous: true }",
                          {});
        const std::unique_ptr<QObject> item(component.create());
        // The item loads on the engine's image thread, so the width has to be waited for.
        QTRY_COMPARE(item->property("implicitWidth"), 3);
        source.setImage(picture(5));
        // The item loads again only because its URL now ends in "#1"; with an unchanged URL the
        // width would stay 3.
        QTRY_COMPARE(item->property("implicitWidth"), 5);
        QCOMPARE(QmlImageProvider::global(), second->imageProvider(QmlImageProvider::providerId));
    }

    void badRequestsGiveNothing() {
        const auto engine = newEngine();
        auto source = std::make_unique<QmlImage>();
        source->setImage(picture(3));
        const QString id = idOf(source->url());
        QCOMPARE(request(id).width(), 3);
        // These have a part too many, an unknown image name, a source id short of its first digit,
        // and no content.
        for (const QString& bad : {id + "/x", id + "x", id.mid(1), QString()})
            QVERIFY(request(bad).isNull());
        source.reset();
        // The id is well formed, but its source has left the register.
        QVERIFY(request(id).isNull());
    }

    void picturesOfLegendsBecomeSmall() {
        const auto engine = newEngine();
        const auto sizeShown = [&](int width, int height) {
            QBuffer png;
            // At one bit per pixel, 30000 x 30000 takes about 113 MB here, against 3.6 GB at 32
            // bits.
            QImage picture(width, height, QImage::Format_Mono);
            picture.fill(0);
            if (width > 0)
                picture.save(&png, "PNG");
            QQmlComponent component(engine.get());
            component.setData("import QtQuick 2.15; Image {}", {});
            const std::unique_ptr<QObject> item(component.create());
            item->setProperty("source", QmlSwatchProvider::url(png.data()));
            const auto status = [&] { return item->property("status").toInt(); };
            // These are the values of Image.status in Qt Quick.
            constexpr int ready = 1, loading = 2;
            // QTRY_VERIFY leaves its function with a bare `return` on failure, which a lambda that
            // returns a QSize cannot hold; hence the inner one.
            [&] { QTRY_VERIFY(status() != loading); }();
            return status() == ready ? QSize(item->property("implicitWidth").toInt(),
                                             item->property("implicitHeight").toInt())
                                     : QSize();
        };
        // 80 x 20 is 1600 pixels, below the 16384 of a swatch, so the size stays.
        QCOMPARE(sizeShown(80, 20), QSize(80, 20));
        QCOMPARE(sizeShown(2000, 500), QSize(256, 64));
        // 900 million pixels are beyond what the decoder accepts, so the item ends in an error.
        QCOMPARE(sizeShown(30000, 30000), QSize());
        QCOMPARE(sizeShown(0, 0), QSize());
    }

    void sourcesChangeAndDieWhileTheyAreAsked() {
        const auto engine = newEngine();
        QmlImageProvider* provider = QmlImageProvider::global();
        for (int round = 0; round < 20; ++round) {
            auto source = std::make_unique<QmlImage>();
            // Set by hand, as this source belongs to no QML context.
            source->setImageProvider(provider);
            source->setImage(picture(1));
            std::atomic<int> served = 0;
            // The id is made on this thread and captured by value, so the loader never touches the
            // source itself.
            std::jthread loader([&, id = idOf(source->url())] {
                while (!provider->requestImage(id, nullptr, {}).isNull())
                    ++served;
            });
            // Waits for 200 answers, so that pictures are swapped while the loader is really
            // asking.
            while (served < 200)
                source->setImage(picture(2));
            // The loader is still asking, so the destructor may have to wait for an answer.
            // Requests after it give a null image, which ends the loop, and the jthread joins
            // before `served` goes.
            source.reset();
        }
    }
};

QTEST_MAIN(TestImageSources)
#include "tst_image_sources.moc"
