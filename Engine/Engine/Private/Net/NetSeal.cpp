/*
 * Derives one AES-256 key for each direction of a session from a shared key with HMAC-SHA256, and
 * keeps each key in an OpenSSL context that serves all packets of that direction. A packet only
 * sets a new nonce before it is sealed or opened. The two ends swap the directions, so that the
 * writing context of one matches the reading context of the other.
 */
#include "NetSeal.h"

#include "HAL/UnrealMemory.h"
#include "Misc/AssertionMacros.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

void MakeNetDigest(TConstArrayView<uint8> Key, TConstArrayView<uint8> Data, uint8 OutDigest[32])
{
	unsigned int Size = 32;
	HMAC(EVP_sha256(), Key.GetData(), Key.Num(), Data.GetData(), size_t(Data.Num()), OutDigest, &Size);
}

void MakeNetRandom(uint8* Data, int32 Num) { verify(RAND_bytes(Data, Num) == 1); }

static EVP_CIPHER_CTX* MakeCipher(TConstArrayView<uint8> Key, TConstArrayView<uint8> Session, uint8 Direction, bool bEncrypts)
{
	TArray<uint8> Text;
	Text.Reserve(Session.Num() + 1);
	Text.Append(Session.GetData(), Session.Num());
	Text.Add(Direction);
	uint8 CipherKey[32];
	MakeNetDigest(Key, Text, CipherKey);

	EVP_CIPHER_CTX* Cipher = EVP_CIPHER_CTX_new();
	EVP_CipherInit_ex(Cipher, EVP_aes_256_gcm(), nullptr, CipherKey, nullptr, bEncrypts);
	OPENSSL_cleanse(CipherKey, sizeof(CipherKey));
	return Cipher;
}

// The server writes with direction 1 and reads with 0, and the client does the opposite.
FNetSeal::FNetSeal(TConstArrayView<uint8> Key, TConstArrayView<uint8> Session, bool bIsServer)
	: Out(MakeCipher(Key, Session, bIsServer, true))
	, In(MakeCipher(Key, Session, !bIsServer, false))
{}

FNetSeal::~FNetSeal()
{
	EVP_CIPHER_CTX_free(Out);
	EVP_CIPHER_CTX_free(In);
}

// The last eight bytes stay zero. A packet number must not repeat in a direction of a session,
// because GCM loses its protection when a nonce is used twice with one key.
static void MakeNonce(uint32 PacketId, uint8 Nonce[12])
{
	FMemory::Memzero(Nonce, 12);
	FMemory::Memcpy(Nonce, &PacketId, sizeof(PacketId));
}

void FNetSeal::Close(uint32 PacketId, TConstArrayView<uint8> Header, uint8* Data, int32 Num)
{
	uint8 Nonce[12];
	MakeNonce(PacketId, Nonce);
	int Written = 0;
	EVP_EncryptInit_ex(Out, nullptr, nullptr, nullptr, Nonce);
	// Without an output buffer, the bytes only enter the tag.
	EVP_EncryptUpdate(Out, nullptr, &Written, Header.GetData(), Header.Num());
	EVP_EncryptUpdate(Out, Data, &Written, Data, Num);
	EVP_EncryptFinal_ex(Out, Data + Written, &Written);
	EVP_CIPHER_CTX_ctrl(Out, EVP_CTRL_GCM_GET_TAG, TagSize, Data + Num);
}

bool FNetSeal::Open(uint32 PacketId, TConstArrayView<uint8> Header, uint8* Data, int32 Num)
{
	uint8 Nonce[12];
	MakeNonce(PacketId, Nonce);
	int Written = 0;
	EVP_DecryptInit_ex(In, nullptr, nullptr, nullptr, Nonce);
	EVP_DecryptUpdate(In, nullptr, &Written, Header.GetData(), Header.Num());
	EVP_DecryptUpdate(In, Data, &Written, Data, Num);
	// The tag must be set before the final step compares it. The data is already overwritten by
	// then, so the caller must discard it if this returns false.
	EVP_CIPHER_CTX_ctrl(In, EVP_CTRL_GCM_SET_TAG, TagSize, Data + Num);
	return EVP_DecryptFinal_ex(In, Data + Written, &Written) == 1;
}
