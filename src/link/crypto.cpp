/*
 * Makes the keys that two PCs share and seals what passes between them. A key pair and the peer's
 * public key give a shared secret, from which derivePcKey() makes the 32-byte key with the join
 * code. That key seals with AES-256-GCM, either as a JSON frame or as plain bytes, and also signs
 * media requests. Whatever can't be opened ends in LinkAuthError, while a failure on the sealing
 * side is a runtime_error.
 */
#include "link/crypto.h"

#include <openssl/core_names.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/kdf.h>
#include <openssl/params.h>
#include <openssl/rand.h>
#include <QCryptographicHash>
#include <QMessageAuthenticationCode>
#include <QRandomGenerator>
#include <memory>

#include "util/json.h"
#include "util/json_writer.h"

namespace {

// openBytes() cuts its input by these lengths, so changing one makes bytes sealed before
// unreadable.
constexpr int kKeyBytes = 32, kNonceBytes = 12, kTagBytes = 16;
constexpr char kPcKeyLabel[] = "tinkerloft-link-key1";  // the same on every PC, for ever

template <auto release>
struct Release {
    // The function is part of the type, so the pointers below need no room for a deleter.
    // unique_ptr doesn't call it for null.
    void operator()(auto* object) const { release(object); }
};
using Pkey = std::unique_ptr<EVP_PKEY, Release<EVP_PKEY_free>>;
using PkeyContext = std::unique_ptr<EVP_PKEY_CTX, Release<EVP_PKEY_CTX_free>>;
using Cipher = std::unique_ptr<EVP_CIPHER_CTX, Release<EVP_CIPHER_CTX_free>>;

// This one detaches a shared QByteArray before it is written to. std::as_const picks the other
// overload where bytes are only read.
uchar* data(QByteArray& bytes) { return reinterpret_cast<uchar*>(bytes.data()); }
const uchar* data(const QByteArray& bytes) { return reinterpret_cast<const uchar*>(bytes.constData()); }

void require(bool worked, const char* what) {
    if (!worked) throw std::runtime_error(what);
}

struct Sealed {
    QByteArray nonce, tag, cipher;
};

Sealed encrypt(const QByteArray& key, const QByteArray& plain) {
    require(key.size() == kKeyBytes, "A PC's key has 32 bytes");
    // The nonce is new for each call, because GCM breaks down when one is used twice with the same
    // key. The cipher text is as long as the plain text, as GCM adds no padding.
    Sealed sealed{randomBytes(kNonceBytes), QByteArray(kTagBytes, '\0'), QByteArray(plain.size(), Qt::Uninitialized)};
    const Cipher cipher(EVP_CIPHER_CTX_new());
    int length = 0;
    // The order matters: the tag can be fetched only after the final step, and && stops at the
    // first call that fails.
    require(EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, data(key), data(std::as_const(sealed.nonce))) == 1 &&
                EVP_EncryptUpdate(cipher.get(), data(sealed.cipher), &length, data(plain), int(plain.size())) == 1 &&
                EVP_EncryptFinal_ex(cipher.get(), data(sealed.cipher) + length, &length) == 1 &&
                EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, kTagBytes, data(sealed.tag)) == 1,
            "Could not be sealed");
    return sealed;
}

QByteArray decrypt(const QByteArray& key, Sealed sealed) {
    // OpenSSL gets bare pointers to the key and nonce and reads as many bytes as the cipher needs,
    // so wrong lengths must be turned away first.
    if (key.size() != kKeyBytes || sealed.nonce.size() != kNonceBytes || sealed.tag.size() != kTagBytes) throw LinkAuthError();
    QByteArray plain(sealed.cipher.size(), Qt::Uninitialized);
    const Cipher cipher(EVP_CIPHER_CTX_new());
    int length = 0;
    // The tag is set before the final step, which compares it. Until that succeeds the plain text
    // is unverified, so it is returned only afterwards.
    if (EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, data(key), data(std::as_const(sealed.nonce))) != 1 ||
        EVP_DecryptUpdate(cipher.get(), data(plain), &length, data(std::as_const(sealed.cipher)), int(sealed.cipher.size())) !=
            1 ||
        EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, kTagBytes, data(sealed.tag)) != 1 ||
        EVP_DecryptFinal_ex(cipher.get(), data(plain) + length, &length) != 1)
        throw LinkAuthError();
    return plain;
}

/// The bytes of a base64 text; throws when it is none.
QByteArray bytesAt(const boost::json::object& object, const char* key) {
    const boost::json::value* value = object.if_contains(key);
    require(value && value->is_string(), "A text is missing");
    const auto& text = value->get_string();
    // The raw data isn't copied; it stays valid because the object outlives the decoding.
    // Characters outside base64 make it fail instead of being skipped.
    auto decoded = QByteArray::fromBase64Encoding(QByteArray::fromRawData(text.data(), qsizetype(text.size())),
                                                  QByteArray::AbortOnBase64DecodingErrors);
    require(bool(decoded), "This is no base64");
    return *decoded;
}

}  // namespace

LinkKeys LinkKeys::generate() {
    const Pkey pair(EVP_PKEY_Q_keygen(nullptr, nullptr, "X25519"));
    LinkKeys keys{QByteArray(kKeyBytes, '\0'), QByteArray(kKeyBytes, '\0')};
    // Each call reads this as the room there is and writes back the length, which is 32 for both
    // keys.
    size_t size = kKeyBytes;
    require(pair && EVP_PKEY_get_raw_private_key(pair.get(), data(keys.privateKey), &size) == 1 &&
                EVP_PKEY_get_raw_public_key(pair.get(), data(keys.publicKey), &size) == 1,
            "No key pair could be made");
    return keys;
}

QByteArray LinkKeys::sharedSecret(const QByteArray& peerKey) const {
    const Pkey own(EVP_PKEY_new_raw_private_key(EVP_PKEY_X25519, nullptr, data(privateKey), size_t(privateKey.size())));
    // A peer key of the wrong length gives null here and ends in LinkAuthError below, whereas an
    // unusable own key is a runtime_error.
    const Pkey peer(EVP_PKEY_new_raw_public_key(EVP_PKEY_X25519, nullptr, data(peerKey), size_t(peerKey.size())));
    require(own != nullptr, "The own key cannot be used");
    const PkeyContext context(EVP_PKEY_CTX_new(own.get(), nullptr));
    QByteArray secret(kKeyBytes, '\0');
    size_t size = kKeyBytes;
    // OpenSSL itself refuses a secret of zeros, which some peer keys lead to whatever ours is.
    if (!peer || EVP_PKEY_derive_init(context.get()) != 1 || EVP_PKEY_derive_set_peer(context.get(), peer.get()) != 1 ||
        EVP_PKEY_derive(context.get(), data(secret), &size) != 1 || secret == QByteArray(kKeyBytes, '\0'))
        throw LinkAuthError();
    return secret;
}

QByteArray derivePcKey(const QByteArray& sharedSecret, const QString& joinCode) {
    const PkeyContext hkdf(EVP_PKEY_CTX_new_id(EVP_PKEY_HKDF, nullptr));
    const QByteArray salt = joinCode.toUtf8();
    QByteArray key(kKeyBytes, '\0');
    size_t size = kKeyBytes;
    // The join code is the salt, so both PCs must use the same code to reach the same key. The
    // label goes in without its closing zero: sizeof gives 21, of which 20 are used.
    require(EVP_PKEY_derive_init(hkdf.get()) == 1 && EVP_PKEY_CTX_set_hkdf_md(hkdf.get(), EVP_sha256()) == 1 &&
                EVP_PKEY_CTX_set1_hkdf_key(hkdf.get(), data(sharedSecret), int(sharedSecret.size())) == 1 &&
                EVP_PKEY_CTX_set1_hkdf_salt(hkdf.get(), data(salt), int(salt.size())) == 1 &&
                EVP_PKEY_CTX_add1_hkdf_info(hkdf.get(), reinterpret_cast<const uchar*>(kPcKeyLabel),
                                            int(sizeof kPcKeyLabel - 1)) == 1 &&
                EVP_PKEY_derive(hkdf.get(), data(key), &size) == 1,
            "No PC's key could be derived");
    return key;
}

QByteArray seal(const QByteArray& key, const QByteArray& json) {
    const Sealed sealed = encrypt(key, json);
    // Base64 has no characters that JSON would need to escape, so the text can be put together
    // directly.
    return "{\"n\":\"" + sealed.nonce.toBase64() + "\",\"c\":\"" + sealed.cipher.toBase64() + "\",\"m\":\"" +
           sealed.tag.toBase64() + "\"}";
}

QByteArray open(const QByteArray& key, const QByteArray& frame) {
    try {
        const boost::json::value sealed = parseJson(std::string_view(frame));
        require(sealed.is_object(), "This is no frame");
        const boost::json::object& parts = sealed.get_object();
        // The order follows the fields of Sealed, with the tag before the cipher text, not the
        // order in the frame.
        return decrypt(key, {bytesAt(parts, "n"), bytesAt(parts, "m"), bytesAt(parts, "c")});
    } catch (const std::exception&) {
        // A malformed frame and a wrong key look the same to the caller.
        throw LinkAuthError();
    }
}

QByteArray sealBytes(const QByteArray& key, const QByteArray& plain) {
    const Sealed sealed = encrypt(key, plain);
    // This adds 28 bytes, so 100 bytes become 128. openBytes() relies on this order.
    return sealed.nonce + sealed.tag + sealed.cipher;
}

QByteArray openBytes(const QByteArray& key, const QByteArray& sealed) {
    // first() must not be asked for more than there is, hence the minimum. Of 20 bytes, 12 go to
    // the nonce and 8 to the tag, which decrypt() refuses as too short.
    return decrypt(key, {sealed.first(std::min<qsizetype>(sealed.size(), kNonceBytes)), sealed.mid(kNonceBytes, kTagBytes),
                         sealed.mid(kNonceBytes + kTagBytes)});
}

QByteArray mediaToken(const QByteArray& key, const QByteArray& method, const QString& name, qint64 time,
                      const QByteArray& bodyHash) {
    // Both sides must build exactly this text to get the same token. Only the method is evened
    // out, so "get" and "GET" agree.
    const QByteArray text = method.toUpper() + ':' + name.toUtf8() + ':' + QByteArray::number(time) + ':' + bodyHash;
    return QMessageAuthenticationCode::hash(text, key, QCryptographicHash::Sha256).toHex();
}

// These 16 hex digits stand for the first 8 bytes of the hash.
QString fingerprint(const QByteArray& publicKey) { return QString::fromLatin1(sha256Hex(publicKey).first(16)); }

QString joinDigits(const QByteArray& sharedSecret, const QByteArray& nonce) {
    const QByteArray digest = QCryptographicHash::hash(sharedSecret + nonce, QCryptographicHash::Sha256);
    // Reading the bytes as big-endian gives the same number on every processor. A digest that
    // begins with 80 01 11 9A becomes 70042 without its top bit, and the digits are "0042".
    const quint32 number = qFromBigEndian<quint32>(digest.constData()) & 0x7FFFFFFF;
    return QString("%1").arg(number % 10000, 4, 10, QChar('0'));
}

// The bound itself is never drawn, so the highest code is 999999; 42 becomes "000042".
QString newJoinCode() { return QString("%1").arg(QRandomGenerator::system()->bounded(1'000'000), 6, 10, QChar('0')); }

QByteArray randomBytes(int count) {
    QByteArray bytes(count, Qt::Uninitialized);
    require(RAND_bytes(data(bytes), count) == 1, "The system gives no random numbers");
    return bytes;
}

QByteArray sha256Hex(const QByteArray& bytes) { return QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex(); }

bool sameText(const QByteArray& a, const QByteArray& b) {
    // The sizes are compared first, since CRYPTO_memcmp reads that many bytes from both. Its time
    // doesn't depend on where the texts differ.
    return a.size() == b.size() && CRYPTO_memcmp(a.constData(), b.constData(), size_t(a.size())) == 0;
}
