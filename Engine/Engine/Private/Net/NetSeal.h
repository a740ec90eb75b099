#pragma once

#include "Containers/Array.h"
#include "Containers/ArrayView.h"

struct evp_cipher_ctx_st;

/** Encrypts and verifies the packets of one connection with AES-256-GCM. Each direction has its own key, and the packet number is the nonce. */
class FNetSeal
{
public:
	static constexpr int32 TagSize = 16;

	/** @param Session bytes that are different for each connection with this key */
	FNetSeal(TConstArrayView<uint8> Key, TConstArrayView<uint8> Session, bool bIsServer);
	~FNetSeal();

	/** Encrypts the data in place, and writes the authentication tag behind it. The header is not encrypted, but changes to it are noticed. */
	void Close(uint32 PacketId, TConstArrayView<uint8> Header, uint8* Data, int32 Num);
	/** Decrypts the data in place. Num does not include the tag. Returns false if the packet was changed. */
	bool Open(uint32 PacketId, TConstArrayView<uint8> Header, uint8* Data, int32 Num);

private:
	evp_cipher_ctx_st* Out;
	evp_cipher_ctx_st* In;
};

/** Writes a digest of 32 bytes, which only somebody with the key can compute. */
void MakeNetDigest(TConstArrayView<uint8> Key, TConstArrayView<uint8> Data, uint8 OutDigest[32]);
void MakeNetRandom(uint8* Data, int32 Num);
