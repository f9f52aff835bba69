/*
 * Plays a portal over HTTP, with sign-in, items, publishing and resources held in memory. open()
 * installs one catch-all route whose handler passes requests to State::answer(), which takes the
 * lock, finds the user by token or cookie and chooses a handler by path. The methods for issuing
 * and expiring tokens change the same State under the same lock. They need open() to have run,
 * since m_state is empty until then.
 */
#include "testing/qml_runner/scripted_portal.h"

#include <QDateTime>
#include <QJsonDocument>

#include <mutex>

namespace Testing {
namespace {

HttpReply portalReply(const QVariantMap& members) {
    return jsonReply(QJsonDocument::fromVariant(members).toJson(QJsonDocument::Compact));
}

// The code travels in the JSON body, and no HTTP status is set here. A client has to look for
// `error` in the body to notice the refusal.
HttpReply portalRefusal(int code, const QString& message) {
    return portalReply({{"error", QVariantMap{{"code", code}, {"message", message}}}});
}

// Sorts, then cuts one page out of the whole list. Values compare as text, so a size of 10 comes
// before 9. Without `sortField` the looked-up values are all empty, and the stable sort keeps the
// given order.
HttpReply portalPage(const HttpRequest& request, const QString& key, QVariantList all) {
    const QString field = request.parameter("sortField");
    std::stable_sort(all.begin(), all.end(), [&](const QVariant& one, const QVariant& other) {
        return one.toMap().value(field).toString() < other.toMap().value(field).toString();
    });
    // Reversing the sorted list also reverses the order of equal items.
    if (request.parameter("sortOrder") == "desc")
        std::reverse(all.begin(), all.end());
    const int start = request.query.value("start", "1").toInt();
    const int count = request.query.value("num", "10").toInt();
    // `start` counts from 1. Text that is no number becomes 0 and is refused here too, before
    // `start - 1` could give mid() a negative position.
    if (start < 1)
        return portalRefusal(400, "Invalid start");
    // `nextStart` is -1 on the last page. With 25 items and `num` 10, start 1 gives 11, start 11
    // gives 21, and start 21 gives -1 because 31 is past the end.
    return portalReply({{"query", request.parameter("q")},
                        {"total", all.size()},
                        {"start", start},
                        {"num", count},
                        {"nextStart", start + count <= all.size() ? start + count : -1},
                        {key, all.mid(start - 1, count)}});
}

} // namespace

// Shared by the route's handler and the ScriptedPortal methods. The functions in here expect the
// mutex to be held already; answer() is the one that takes it.
struct ScriptedPortal::State {
    struct Item {
        QVariantMap description;
        QByteArray data;
        QByteArray thumbnail;
        // How many more status requests are answered with "processing" before the job counts as
        // completed.
        int pollsLeft = 0;
    };

    // The characters + / = have to be percent-encoded in a query or form. A client that sends them
    // raw presents a different secret, as a bare + stands for a space there. The counter goes on
    // after tokens expire, so an old secret is not issued again.
    QString issue(QMap<QString, QString>& holders, const QString& user) {
        const QString secret = QString("secret-%1+/=").arg(++count);
        holders[secret] = user;
        return secret;
    }

    HttpReply answer(const HttpRequest& request) {
        // Held for the whole request. Nothing called from here may lock the mutex again, as
        // std::mutex is not recursive.
        const std::lock_guard lock(mutex);
        // Both ways to get a token come before the token check, so that a client whose token has
        // expired can still sign in.
        if (request.path == "/sharing/generateToken")
            return signIn(request);
        if (request.path == "/sharing/oauth2/token")
            return grant(request);

        const QString token = request.parameter("token");
        // An unknown token is refused even where no token would be needed. An empty one passes,
        // and the cookie or nobody is taken as the user.
        if (!token.isEmpty() && !tokens.contains(token))
            return portalRefusal(498, "Invalid token");
        // The cookie "user=ann" gives "ann". It counts only if there is no token: a token issued
        // to the app itself is found with an empty user, and the cookie is not consulted.
        const QString user = tokens.value(token, request.headers.value("cookie").section('=', 1));
        // "/sharing/rest/content/items/item3/data" splits into an empty string, "sharing", "rest"
        // and the remainder, so `path` starts at "content" and `head` is "content/items". value()
        // gives an empty string past the end, so a missing id or part needs no check.
        const QStringList path = request.path.split('/').mid(3);
        const QString head = path.mid(0, 2).join('/');
        if (head.isEmpty())
            return portalReply({{"currentVersion", "3.1"}});
        if (head == "info") {
            const QVariantMap authInfo{{"tokenServicesUrl", url + "/sharing/generateToken"}};
            return portalReply({{"owningSystemUrl", url}, {"authInfo", authInfo}});
        }
        if (head == "search")
            return portalPage(request, "results", find(user, "title", request.parameter("q")));
        if (head == "community/self" && !user.isEmpty())
            return portalReply({{"username", user}, {"thumbnail", "me.png"}});
        if (head == "portals/self")
            return ownPortal(request, user, path.mid(2));
        if (head == "content/items")
            return read(user, path.value(2), path.value(3));
        if (head == "content/features" && items.contains(request.parameter("itemid")))
            return analyze(items[request.parameter("itemid")]);
        // Users reach only the content under their own name. Anything else falls through to the
        // refusal at the end.
        if (head == "content/users" && !user.isEmpty() && path.value(2) == user)
            return content(request, user, path.mid(3));
        return portalRefusal(403, "Not permitted");
    }

    // Whoever gets a token for a user gets this cookie as well, and answer() reads it when a later
    // request has no token.
    HttpReply withCookie(HttpReply reply, const QString& user) {
        reply.headers.emplace_back("Set-Cookie", "user=" + user.toUtf8() + "; Path=/");
        return reply;
    }

    HttpReply signIn(const HttpRequest& request) {
        const QString user = request.form.value("username");
        // The password shows whether a client encodes its form properly: sent raw, + would become
        // a space, %41 would become A, and & would end the field.
        if ((user != "ann" && user != "bob") || request.form["password"] != user + ": a+b%41&ü")
            return portalRefusal(400, "Wrong name or password");
        // An absolute time in milliseconds, one hour ahead, while grant() gives `expires_in` as
        // 600 seconds from now. Neither is enforced: a token works until expireTokens() or the
        // next open().
        const qint64 expiry = QDateTime::currentMSecsSinceEpoch() + 3'600'000;
        return withCookie(portalReply({{"token", issue(tokens, user)}, {"expires", expiry}}), user);
    }

    HttpReply grant(const HttpRequest& request) {
        const QMap<QString, QString>& form = request.form;
        if (form["client_id"] != "app")
            return portalRefusal(400, "invalid_client");
        // This token stands for the app, so its user is empty. It passes the token check but sees
        // only what is public, and comes without refresh token or cookie.
        if (form["grant_type"] == "client_credentials" && form["client_secret"] == "app-secret")
            return portalReply({{"access_token", issue(tokens, {})}, {"expires_in", 600}});
        // take() removes the code or refresh token as it looks it up, so a second use finds
        // nothing and ends in invalid_grant. An unknown secret or grant type ends there too. Each
        // successful refresh hands out a new refresh token.
        const QString user = form["grant_type"] == "authorization_code" ? codes.take(form["code"])
                             : form["grant_type"] == "refresh_token"
                                 ? refreshTokens.take(form["refresh_token"])
                                 : QString();
        if (user.isEmpty())
            return portalRefusal(400, "invalid_grant");
        return withCookie(portalReply({{"access_token", issue(tokens, user)},
                                       {"refresh_token", issue(refreshTokens, user)},
                                       {"expires_in", 600},
                                       {"username", user}}),
                          user);
    }

    static bool maySee(const QString& user, const Item& item) {
        return item.description["owner"] == user || item.description["access"] == "public";
    }

    // Gives the descriptions of the items that the user may see and whose field contains the text,
    // in order of id as text. An empty text matches every item.
    QVariantList find(const QString& user, const QString& field, const QString& text) const {
        QVariantList found;
        for (const Item& item : items) {
            if (maySee(user, item) && item.description[field].toString().contains(text))
                found.append(item.description);
        }
        return found;
    }

    HttpReply read(const QString& user, const QString& id, const QString& part) const {
        const Item item = items.value(id);
        // An item that does not exist and one the user may not see are refused in the same words,
        // so the reply does not tell which it was.
        if (!items.contains(id) || !maySee(user, item))
            return portalRefusal(403, "No such item");
        if (part.isEmpty())
            return portalReply(item.description);
        // store() records a thumbnail as "thumbnail/" and a file name. Here only the part before
        // the slash arrives, and the name is not looked at.
        return {.body = part == "data" ? item.data : item.thumbnail};
    }

    static HttpReply analyze(const Item& item) {
        // Takes the first line as column names: "name,x,y" followed by rows gives the three
        // columns name, x and y.
        const QStringList columns = QString(item.data).section('\n', 0, 0).split(',');
        return portalReply({{"publishParameters", QVariantMap{{"columns", columns}}}});
    }

    // A new item is private until its owner shares it. Its id takes the next number of the counter
    // that issue() uses too, so ids may have gaps.
    QString add(const QString& user) {
        const QString id = QString("item%1").arg(++count);
        items[id].description = {{"id", id}, {"owner", user}, {"access", "private"}};
        return id;
    }

    // Serves both addItem and update. Fields that the request leaves out keep their values. The
    // callers make sure that the item exists, as items[id] would otherwise create one.
    HttpReply store(const HttpRequest& request, const QString& id) {
        Item& item = items[id];
        for (const QString& name : request.form.keys()) {
            // `f` and `token` belong to the request, not the item. The audience changes only
            // through the share operation, so `access` is skipped.
            if (name != "f" && name != "token" && name != "access")
                item.description[name] = request.form[name];
        }
        // Replaces the plain text that the loop has just stored with a list: "a,b" becomes the two
        // tags a and b.
        if (request.form.contains("tags"))
            item.description["tags"] = request.form["tags"].split(',');
        if (request.files.contains("file"))
            item.data = request.files["file"].content;
        if (request.files.contains("thumbnail")) {
            item.thumbnail = request.files["thumbnail"].content;
            item.description["thumbnail"] = "thumbnail/" + request.files["thumbnail"].fileName;
        }
        return portalReply({{"success", true}, {"id", id}});
    }

    HttpReply publish(const HttpRequest& request, const QString& user) {
        const QByteArray parameters = request.form["publishParameters"].toUtf8();
        if (!items.contains(request.form["itemId"]) || request.form["filetype"] != "csv")
            return portalRefusal(400, "Nothing to publish");
        const QString id = add(user);
        items[id].description["title"] = QJsonDocument::fromJson(parameters)["name"].toVariant();
        // The first status request finds the job processing, the second finds it completed.
        items[id].pollsLeft = 1;
        const QVariantMap service{{"serviceItemId", id}, {"jobId", "job-" + id}};
        return portalReply({{"services", QVariantList{service}}});
    }

    HttpReply content(const HttpRequest& request, const QString& user, const QStringList& path) {
        if (path.isEmpty())
            return portalReply({{"username", user}, {"items", find(user, "owner", user)}});
        if (request.method != "POST")
            return portalRefusal(405, "Only by POST");
        // Under the user's name, "items/item3/update" gives the operation "update" and the id
        // "item3". For "addItem" alone the id is empty.
        const QString operation = path.last(), id = path.value(1);
        // These two make new items and have no id in the path, so they come before the ownership
        // check.
        if (operation == "addItem")
            return store(request, add(user));
        if (operation == "publish")
            return publish(request, user);
        // An unknown id yields an empty description without an owner, so it is refused here as
        // well. The operations below can rely on an item that exists and belongs to the user.
        if (items.value(id).description.value("owner") != user)
            return portalRefusal(403, "No such item");

        if (operation == "update")
            return store(request, id);
        // Compares before it counts down: 1 gives "processing" and leaves 0, and from then on the
        // answer is "completed".
        if (operation == "status" && request.form["jobid"] == "job-" + id)
            return portalReply(
                {{"status", items[id].pollsLeft-- > 0 ? "processing" : "completed"}});
        if (operation == "share")
            items[id].description["access"] =
                request.form["everyone"] == "true" ? "public" : "private";
        else if (operation == "delete")
            items.remove(id);
        else
            return portalRefusal(400, "No such operation");
        return portalReply({{"success", true}, {"itemId", id}});
    }

    HttpReply ownPortal(const HttpRequest& request, const QString& user, const QStringList& path) {
        if (path.isEmpty())
            return portalReply({{"name", "Town"}, {"user", QVariantMap{{"username", user}}}});
        if (path == QStringList{"resources"}) {
            QVariantList listed;
            for (const QString& key : resources.keys())
                listed.append(QVariantMap{{"key", key}, {"size", resources[key].size()}});
            return portalPage(request, "resources", listed);
        }
        // A key may contain slashes: "resources/icons/a.png" asks for "icons/a.png". Reading needs
        // no user; the changes below need one, and a POST.
        if (const QString key = path.mid(1).join('/'); resources.contains(key))
            return {.body = resources[key]};
        if (user.isEmpty() || request.method != "POST")
            return portalRefusal(403, "Not permitted");
        // A resource comes as a file or as text. The one not sent is empty, so joining both gives
        // whichever was sent. Any operation but addResource is taken as a removal.
        if (path.first() == "addResource")
            resources[request.form["key"]] =
                request.files["file"].content + request.form["text"].toUtf8();
        else if (resources.remove(request.form["key"]) == 0)
            return portalRefusal(400, "No such resource");
        return portalReply({{"success", true}});
    }

    std::mutex mutex;
    QString url;
    int count = 0;
    QMap<QString, QString> tokens, refreshTokens, codes; // each with its user
    QMap<QString, Item> items;
    QMap<QString, QByteArray> resources;
};

// The order matters: url() starts the server if need be, and reset() has to come before
// answerWith() or it would forget the new route. The handler holds its own share of the state, so
// a request still running when the portal is opened again keeps the old one alive.
void ScriptedPortal::open() {
    m_state = std::make_shared<State>();
    m_state->url = url();
    reset();
    server().answerWith(
        "*", [state = m_state](const HttpRequest& request) { return state->answer(request); });
}

// Skips the sign-in: the name is not checked, and no cookie is set.
QString ScriptedPortal::issueToken(const QString& user) {
    const std::lock_guard lock(m_state->mutex);
    return m_state->issue(m_state->tokens, user);
}

// The code is redeemed in grant(), which hands out tokens for this user.
QString ScriptedPortal::issueCode(const QString& user) {
    const std::lock_guard lock(m_state->mutex);
    return m_state->issue(m_state->codes, user);
}

// Refresh tokens and cookies stay valid. A client that shows its old token gets error 498 and can
// refresh it, while one that shows none is still known by its cookie.
void ScriptedPortal::expireTokens() {
    const std::lock_guard lock(m_state->mutex);
    m_state->tokens.clear();
}

} // namespace Testing
