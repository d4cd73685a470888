#pragma once
#include <QByteArray>
#include <QString>
#include <stdexcept>

// What the PCs of a shop trust each other by: X25519 to agree on a key, AES-256-GCM for all that is sent under it.
// Keys, secrets and nonces are plain bytes. No function here keeps any state, so all may run on workers.

/// What a peer sent cannot be opened: it was changed, cut or made with another key.
class LinkAuthError : public std::runtime_error {
public:
    LinkAuthError() : std::runtime_error("Frame could not be authenticated") {}
};

/// A key as it is kept.
struct KeyBytes : QByteArray {
    KeyBytes(const QByteArray& bytes = {}) : QByteArray(bytes) {}
};

struct LinkKeys {
    KeyBytes privateKey, publicKey;

    static LinkKeys generate();
    bool isNone() const { return privateKey.isEmpty(); }
    bool operator==(const LinkKeys&) const = default;
    /// Throws LinkAuthError for a key with which everybody would know the secret.
    QByteArray sharedSecret(const QByteArray& peerKey) const;
};

/// The key that one member and the main computer share from the moment the owner said yes.
QByteArray derivePcKey(const QByteArray& sharedSecret, const QString& joinCode);

QByteArray seal(const QByteArray& key, const QByteArray& json);         ///< a message as a text frame
QByteArray open(const QByteArray& key, const QByteArray& frame);        ///< throws LinkAuthError
QByteArray sealBytes(const QByteArray& key, const QByteArray& plain);   ///< a file
QByteArray openBytes(const QByteArray& key, const QByteArray& sealed);  ///< throws LinkAuthError

/// Shows that a request for a media file comes from who holds the key. `time` is in seconds.
QByteArray mediaToken(const QByteArray& key, const QByteArray& method, const QString& name, qint64 time,
                      const QByteArray& bodyHash);

QString fingerprint(const QByteArray& publicKey);
/// The digits that both screens show while the owner decides.
QString joinDigits(const QByteArray& sharedSecret, const QByteArray& nonce);
QString newJoinCode();

QByteArray randomBytes(int count);
QByteArray sha256Hex(const QByteArray& bytes);
/// Takes as long for texts that differ early as for those that differ late.
bool sameText(const QByteArray& a, const QByteArray& b);
