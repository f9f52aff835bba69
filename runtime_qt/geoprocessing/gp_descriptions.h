#pragma once

#include "runtime_qt/core/record.h"
#include "runtime_qt/core/service_error.h"
#include "runtime_qt/geoprocessing/gp_parameter.h"
#include "runtime_qt/network/credentials/user_credentials.h"
#include "runtime_qt/services/base/lent_objects.h"

namespace VorlRuntimeQt {

enum class ExecutionType { Asynchronous = 0, Synchronous = 1 };
enum class ParamDirection { Input = 0, Output = 1 };
enum class ParamType { Required = 0, Optional = 1, Derived = 2 };

// This value describes one parameter of a geoprocessing task. Its copies are deep.
class GPParameterInfo {
public:
    // Neither concerns the direction and the parameter type.
    bool isEmpty() const;
    void clear();

    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

    QString name() const { return name_; }
    QString displayName() const { return displayName_; }
    QString category() const { return category_; }
    ParamDirection direction() const { return direction_; }
    ParamType parameterType() const { return type_; }
    QStringList choiceList() const { return choices_; }

    // Type and default stay the description's, and have the service's text for the data type as
    // their name. Null for an unknown type; the default is also null unless the service gives it as
    // an object.
    GPParameter* dataType() const { return prototype_.get(); }
    GPParameter* defaultValue() const { return default_.get(); }

private:
    QString name_;
    QString displayName_;
    QString category_;
    ParamDirection direction_ = ParamDirection::Input;
    ParamType type_ = ParamType::Required;
    QStringList choices_;
    Lent_objects<GPParameter> prototype_;
    Lent_objects<GPParameter> default_;
};

// This value describes a geoprocessing task.
class GPTaskInfo {
public:
    // The parameters do not count.
    bool operator==(const GPTaskInfo& other) const;

    // Neither concerns the execution type.
    bool isEmpty() const;
    void clear();

    // Blocks in a local event loop. After a failure, which it returns, the description is empty.
    // The credentials also serve later calls that give none.
    ServiceError fromUrl(const QString& url, UserCredentials* credentials = nullptr);
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

    QString name() const { return name_; }
    void setName(const QString& name) { name_ = name; }
    QString displayName() const { return displayName_; }
    void setDisplayName(const QString& name) { displayName_ = name; }
    QString category() const { return category_; }
    void setCategory(const QString& category) { category_ = category; }
    QString helpUrl() const { return helpUrl_; }
    void setHelpUrl(const QString& url) { helpUrl_ = url; }
    ExecutionType executionType() const { return executionType_; }
    void setExecutionType(ExecutionType type) { executionType_ = type; }
    QList<GPParameterInfo> parameters() const { return parameters_; }
    void setParameters(const QList<GPParameterInfo>& parameters) { parameters_ = parameters; }

    // The services' literals. They are read in any letter case; an unknown one gives the value 0.
    static QString ParamDirectionToString(ParamDirection direction);
    static QString ParamTypeToString(ParamType type);
    static QString ExecutionTypeToString(ExecutionType type);
    static ParamDirection ParamDirectionFromString(const QString& literal);
    static ParamType ParamTypeFromString(const QString& literal);
    static ExecutionType ExecutionTypeFromString(const QString& literal);

private:
    QString name_;
    QString displayName_;
    QString category_;
    QString helpUrl_;
    ExecutionType executionType_ = ExecutionType::Asynchronous;
    QList<GPParameterInfo> parameters_;
    QPointer<UserCredentials> credentials_;
};

// This value describes a geoprocessing service.
class GPServiceInfo {
public:
    // The credentials do not count.
    bool operator==(const GPServiceInfo& other) const;

    // Neither concerns the execution type and the credentials.
    bool isEmpty() const;
    void clear();

    // Like that of GPTaskInfo. The URL is kept, also after a failure.
    ServiceError fromUrl(const QString& url, UserCredentials* credentials = nullptr);
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

    QString url() const { return url_; }
    // Never null: without the caller's, ones that live as long as the description.
    UserCredentials* credentials() const;

    QString currentVersion() const { return version_; }
    void setCurrentVersion(const QString& version) { version_ = version; }
    QString serviceDescription() const { return description_; }
    void setServiceDescription(const QString& description) { description_ = description; }
    int maximumRecords() const { return maximumRecords_; }
    void setMaximumRecords(int count) { maximumRecords_ = count; }
    QString resultMapServerName() const { return resultMapServerName_; }
    void setResultMapServerName(const QString& name) { resultMapServerName_ = name; }
    ExecutionType executionType() const { return executionType_; }
    void setExecutionType(ExecutionType type) { executionType_ = type; }
    QStringList tasks() const { return tasks_; }
    void setTasks(const QStringList& tasks) { tasks_ = tasks; }

private:
    friend class Geoprocessor;

    static const Record<GPServiceInfo>& record();

    QString version_;
    QString description_;
    int maximumRecords_ = 0;
    QString resultMapServerName_;
    ExecutionType executionType_ = ExecutionType::Asynchronous;
    QStringList tasks_;
    QString url_;
    QPointer<UserCredentials> credentials_;
    mutable Lent_objects<UserCredentials> ownCredentials_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::GPServiceInfo)
Q_DECLARE_METATYPE(VorlRuntimeQt::GPTaskInfo)
