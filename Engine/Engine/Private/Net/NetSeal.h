#pragma once

#include "Containers/Array.h"
#include "Containers/ArrayView.h"

struct evp_cipher_ctx_st;

/** Encrypts and checks the packets of one connection: AES-256 in Galois mode, with a key for each direction and the packet's number as nonce. */
class FNetSeal
{
public:
	static constexpr int32 TagSize = 16;

	/** @param Session bytes that no other connection with this key has */
	FNetSeal(TConstArrayView<uint8> Key, TConstArrayView<uint8> Session, bool bIsServer);
	~FNetSeal();

	/** Encrypts in place and writes the tag behind the data. The header is protected, but readable. */
	void Close(uint32 PacketId, TConstArrayView<uint8> Header, uint8* Data, int32 Num);
	/** Num is without the tag. False if anybody has touched the packet. */
	bool Open(uint32 PacketId, TConstArrayView<uint8> Header, uint8* Data, int32 Num);

private:
	evp_cipher_ctx_st* Out;
	evp_cipher_ctx_st* In;
};

/** A keyed digest of 32 bytes. */
void MakeNetDigest(TConstArrayView<uint8> Key, TConstArrayView<uint8> Data, uint8 OutDigest[32]);
void MakeNetRandom(uint8* Data, int32 Num);
