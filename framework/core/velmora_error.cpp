#include "framework/core/velmora_error.h"

VelmoraError::VelmoraError(QObject* parent) : QObject(parent) {}

VelmoraError::VelmoraError(int code, const QString& message, const QString& details,
                           QObject* parent)
    : QObject(parent), m_code(code), m_message(message), m_details(details) {}

VelmoraError::VelmoraError(const QString& message, const QString& details, QObject* parent)
    : VelmoraError(0, message, details, parent) {}

void VelmoraError::clear() {
    setError(0, {}, {});
}

void VelmoraError::setError(const VelmoraError& other) {
    setError(other.m_code, other.m_message, other.m_details);
}

void VelmoraError::setError(int code, const QString& message, const QString& details) {
    m_code = code;
    m_message = message;
    m_details = details;
    emit objectChanged();
}
