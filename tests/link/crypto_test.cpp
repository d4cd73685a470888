#include "link/crypto.h"

#include <gtest/gtest.h>

namespace {

QByteArray hex(const char* digits) { return QByteArray::fromHex(digits); }

TEST(LinkCrypto, BothSidesComeToTheSameKeyAndDigits) {
    const LinkKeys main = LinkKeys::generate(), member = LinkKeys::generate();
    const QByteArray secret = main.sharedSecret(member.publicKey), nonce(16, 'n');
    EXPECT_EQ(secret, member.sharedSecret(main.publicKey));
    EXPECT_EQ(derivePcKey(secret, "012345").size(), 32);
    EXPECT_NE(derivePcKey(secret, "012345"), derivePcKey(secret, "012346"));
    EXPECT_EQ(joinDigits(secret, nonce).size(), 4);
}

TEST(LinkCrypto, StandardValues) {
    // RFC 7748, section 5.2
    const LinkKeys keys{hex("a546e36bf0527c9d3b16154b82465edd62144c0ac1fc5a18506a2244ba449ac4"), {}};
    EXPECT_EQ(keys.sharedSecret(hex("e6db6867583030db3594c1a424b15f7c726624ec26b3353b10a903a6d0ab1c4c")).toHex(),
              "c3da55379de9c6908e94ea4df28d084f32eccf03491c71f754b4075577a28552");
    EXPECT_EQ(fingerprint("abc"), "ba7816bf8f01cfea");
    EXPECT_EQ(mediaToken("key", "get", "a.jpg", 5, "ff"), mediaToken("key", "GET", "a.jpg", 5, "ff"));
}

// With these keys of a liar, everybody would know the secret.
TEST(LinkCrypto, WeakPeerKeysAreRefused) {
    for (const QByteArray& key : {QByteArray(32, '\0'), QByteArray(1, '\1') + QByteArray(31, '\0'),
                                  hex("e0eb7a7c3b41b8ae1656e3faf19fc46ada098deb9c32b1fd866205165f49b800"), QByteArray(31, 'a')})
        EXPECT_THROW(LinkKeys::generate().sharedSecret(key), LinkAuthError) << key.toHex().toStdString();
}

TEST(LinkCrypto, WhatWasChangedDoesNotOpen) {
    const QByteArray key(32, 'k'), other(32, 'o'), text = R"({"a":"é"})";
    const QByteArray frame = seal(key, text), file = sealBytes(key, text);
    EXPECT_EQ(open(key, frame), text);
    EXPECT_NE(frame, seal(key, text));
    EXPECT_EQ(openBytes(key, file), text);
    EXPECT_EQ(openBytes(key, sealBytes(key, {})), QByteArray());
    EXPECT_THROW(open(other, frame), LinkAuthError);
    EXPECT_THROW(openBytes(other, file), LinkAuthError);
    for (qsizetype i = 0; i < file.size(); ++i) {
        QByteArray changed = file;
        changed[i] = char(changed[i] ^ 1);
        EXPECT_THROW(openBytes(key, changed), LinkAuthError) << i;
        EXPECT_THROW(openBytes(key, file.first(i)), LinkAuthError) << i;
    }
    for (const QByteArray& lie : {QByteArray(), QByteArray("[]"), QByteArray("{}"), frame.chopped(1), frame.toUpper()})
        EXPECT_THROW(open(key, lie), LinkAuthError) << lie.toStdString();
}

}  // namespace
