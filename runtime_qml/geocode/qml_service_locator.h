/*
 * Lets a script change the service address and the credentials of a locator by building a new one
 * for each write. Both setters combine the new value with the other one read from the current
 * Runtime, hand the result to useLocator, and then signal if the value reads differently. Either
 * signal also leads to locatorServiceInfoChanged.
 */
#pragma once

#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/geocode/qml_locator.h"
#include "runtime_qt/geocode/service_locator.h"

// The QML type ServiceLocator finds addresses with the geocode service at `url`. Writing `url` or
// `credentials` gives up what is in progress.
class QmlServiceLocator : public QmlLocator {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)

public:
    using Runtime = VorlRuntimeQt::ServiceLocator;

    // The locator is created before the QObject base of this object exists, so it gets its parent
    // only in the body.
    explicit QmlServiceLocator(QObject* parent = nullptr) : QmlServiceLocator(new Runtime, parent) {
        rtLocator()->setParent(this);
    }
    // `locator` is not null, and stays its owner's.
    QmlServiceLocator(Runtime* locator, QObject* parent) : QmlLocator(parent) {
        useLocator(locator);
        connect(this, &QmlServiceLocator::urlChanged, this, &QmlLocator::locatorServiceInfoChanged);
        connect(this, &QmlServiceLocator::credentialsChanged, this,
                &QmlLocator::locatorServiceInfoChanged);
    }

    QString url() const { return service()->url(); }
    void setUrl(const QString& url) {
        // Read before the swap, because afterwards url() answers from the new locator.
        const QString former = this->url();
        useLocator(new Runtime(url, service()->credentials(), this));
        tellIfOther(former, this->url(), &QmlServiceLocator::urlChanged);
    }

    QmlUserCredentials* credentials() const {
        return QmlUserCredentials::partOf(this, service()->credentials());
    }
    void setCredentials(QmlUserCredentials* credentials) {
        // A refused object leaves the current locator in place.
        if (!m_givenCredentials.accept(credentials))
            return;
        const auto* const former = service()->credentials();
        useLocator(new Runtime(url(), QmlUserCredentials::rtObjectOf(credentials), this));
        tellIfOther(former, service()->credentials(), &QmlServiceLocator::credentialsChanged);
    }

signals:
    void urlChanged();
    void credentialsChanged();

private:
    // The cast holds because this class hands nothing but a Runtime to useLocator.
    Runtime* service() const { return static_cast<Runtime*>(rtLocator()); }

    GivenCredentials m_givenCredentials;
};
