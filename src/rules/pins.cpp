#include "rules/pins.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <QCryptographicHash>
#include <QRandomGenerator>

namespace {

constexpr int kIterations = 50'000;
constexpr int kKeyBytes = 32;
constexpr int kSaltBytes = 16;
const QLatin1String kCurrentForm("p2$");
const QLatin1String kPepper("bramble-quoin:");

QString base64(const QByteArray& bytes) { return QString::fromLatin1(bytes.toBase64()); }

}  // namespace

QString randomCode(int length) {
    constexpr char16_t letters[] = u"ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
    QString code;
    for (int i = 0; i < length; ++i) code += letters[QRandomGenerator::system()->bounded(32)];
    return code;
}

QString newSalt() {
    QByteArray salt(kSaltBytes, Qt::Uninitialized);
    QRandomGenerator::system()->generate(salt.begin(), salt.end());
    return base64(salt);
}

QString hashPin(const QString& salt, const QString& pin) {
    const QByteArray password = pin.toUtf8(), fullSalt = (kPepper + salt).toUtf8();
    QByteArray key(kKeyBytes, '\0');
    if (!PKCS5_PBKDF2_HMAC(password.constData(), int(password.size()), reinterpret_cast<const uchar*>(fullSalt.constData()),
                           int(fullSalt.size()), kIterations, EVP_sha256(), kKeyBytes, reinterpret_cast<uchar*>(key.data())))
        throw std::runtime_error("The PIN could not be hashed");
    return kCurrentForm + base64(key);
}

QString legacyHashPin(const QString& salt, const QString& pin) {
    return base64(QCryptographicHash::hash((kPepper + salt + ":" + pin).toUtf8(), QCryptographicHash::Sha256));
}

bool isLegacyHash(const QString& hash) { return !hash.startsWith(kCurrentForm); }

bool sameHash(const QString& a, const QString& b) {
    return a.size() == b.size() && CRYPTO_memcmp(a.constData(), b.constData(), size_t(a.size()) * sizeof(QChar)) == 0;
}
