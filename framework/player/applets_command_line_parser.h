#pragma once

#include "framework/base/export.h"

#include <QCommandLineParser>

// The player's command line: [--show <state>] [--import <path>]… [--nosplash] [--frameless]
// [--home <path>] <folder or file>. The settings "nosplash" and "frameless" count as the flags; the
// setting "show" stands in for an empty --show.
class VELMORA_EXPORT AppletsCommandLineParser : public QCommandLineParser {
public:
    AppletsCommandLineParser();

    // Qt::WindowActive for the platform's usual way.
    Qt::WindowState showState() const;
    bool showSplash() const;
    bool frameless() const;
    QStringList importPaths() const { return values("import"); }
    QString homePath() const { return value("home"); }
    QString appletPath() const { return positionalArguments().value(0); }
};
