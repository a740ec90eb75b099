/*
 * Checks the text and byte formats of the server's management interface: entry tokens, header
 * values, character sets, property names, account ids, request handlers and archived keys. Most
 * tests run a table of inputs through one function and compare the outcome, often as exact UTF-8
 * bytes because FString equality ignores case. ForEachDamage supplies the broken inputs for texts
 * and archives alike, where the rule is a clean refusal or a complete read. The generated code of
 * OnlineTestTypes is compiled in here too, and must be included in just one source file.
 */
#include "Containers/StringConv.h"
#include "Dom/JsonObject.h"
#include "Misc/Base64.h"
#include "OnlineTestTypes.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Server/HTTPUtilities.h"
#include "Server/KRRequestManagerRegistry.h"
#include "Server/KRRequestPayload.h"
#include "Server/KRTLSTypes.h"
#include "UObject/UnrealType.h"
#include "WorldFixture.h"

#include <openssl/evp.h>
#include <openssl/x509.h>

#include UE_INLINE_GENERATED_CPP_BY_NAME(OnlineTestTypes)

namespace
{
	using FKeyWrapper = TOSSLDataWrapper<EOSSLDataType::Key>;

	/** Strings compare without regard to case, so the tests compare their bytes. */
	std::string Exact(const FString& Text) { return TCHAR_TO_UTF8(*Text); }

	// A token is the Base64 form of its JSON, a dot and the fingerprint, here "print".
	FString TokenOf(const FString& Json) { return FBase64::Encode(Json) + TEXT(".print"); }

	/** Calls a function with every prefix of the bytes, and with each byte damaged. */
	void ForEachDamage(const TArray<uint8>& Bytes, TFunctionRef<void(const TArray<uint8>&)> Try)
	{
		// Makes two calls per byte. The prefixes run from empty to one byte short of the whole,
		// and the damage flips a single bit that moves with the index: byte 10 has bit 2 flipped,
		// as 10 % 8 is 2.
		for (int32 Index = 0; Index < Bytes.Num(); ++Index)
		{
			Try(TArray<uint8>(Bytes.GetData(), Index));
			TArray<uint8> Flipped = Bytes;
			Flipped[Index] ^= 1 << Index % 8;
			Try(Flipped);
		}
	}

	// The secret is fixed, so the key and its fingerprint are the same in every run.
	FKeyWrapper MakeKey()
	{
		uint8 Secret[32];
		FMemory::Memset(Secret, 7, sizeof(Secret));
		const FKeyWrapper Key = EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, Secret, sizeof(Secret));
		// Gives up the reference that the creating call returned. The wrapper holds one of its
		// own, which keeps the key alive for the caller.
		EVP_PKEY_free(Key.Get());
		return Key;
	}
}

class Management : public FWorldFixture
{};

TEST_F(Management, ATokenHasItsTextFormAndReadsBack)
{
	FServerEntryToken Token;
	Token.PrivilegeLevel = EPrivilegeLevel::APIToken;
	// The time is 90.5 seconds before the epoch and must be written as -90: the fraction is cut
	// towards zero, where rounding down would give -91.
	Token.IssueDate = FDateTime::FromUnixTimestamp(-90) - FTimespan::FromSeconds(0.5);
	Token.Fingerprint = TEXT("a.b");
	EXPECT_EQ(Exact(Token.ToString()), Exact(FBase64::Encode(TEXT("{\n\t\"pl\": \"APIToken\",\n\t\"idt\": \"-90\"\n}")) + TEXT(".a.b")));

	// Another token type reads the text that the entry token wrote, so both share the format.
	FServerAuthenticationToken Read;
	FString Error;
	ASSERT_TRUE(Read.FromString(Token.ToString(), Error));
	EXPECT_EQ(Read.PrivilegeLevel, EPrivilegeLevel::APIToken);
	// The fingerprint has a dot of its own, so the text must be split at its first dot.
	EXPECT_EQ(Read.Fingerprint, TEXT("a.b"));
	// An unknown privilege name is no error; it reads as the level without rights.
	ASSERT_TRUE(Read.FromString(TokenOf(TEXT("{\"pl\":\"King\"}")), Error));
	EXPECT_EQ(Read.PrivilegeLevel, EPrivilegeLevel::NotAuthenticated);
}

TEST_F(Management, AnEntryTokenFailsAtItsFirstFault)
{
	// The odd casing of the level is deliberate: it must still read as Client.
	const auto Dated = [](const TCHAR* Date) { return TokenOf(FString::Printf(TEXT("{\"pl\":\"cLIENT\",\"idt\":\"%s\"}"), Date)); };
	const TCHAR* const BadDate = TEXT("Invalid issue date time payload");
	// The cases follow the order of the checks: the dot, Base64, JSON, the level, the date. The
	// 50000 nested brackets must end as an ordinary parse error. 253402300799 is the last second
	// of the year 9999, so one more is refused; "+12.9" reads as 12.
	const struct
	{
		FString Text;
		const TCHAR* Error;
		int64 Seconds = 0;
	} Cases[] = { { TEXT("nodot"), TEXT("Invalid Authentication token format") }, { TEXT("*.x"), TEXT("Failed to decode the token payload") },
		{ TokenOf(TEXT("[]")), TEXT("Failed to parse the token payload") },
		{ TokenOf(TEXT("{\"a\":") + FString::ChrN(50000, u'[') + FString::ChrN(50000, u']') + TEXT("}")), TEXT("Failed to parse the token payload") },
		{ TokenOf(TEXT("{}")), TEXT("Invalid privilege level payload") }, { TokenOf(TEXT("{\"pl\":\"Client\"}")), BadDate }, { Dated(TEXT("1.2.3")), BadDate },
		{ Dated(TEXT("12a")), BadDate }, { Dated(TEXT("253402300800")), BadDate }, { Dated(TEXT("-99999999999999999999999")), BadDate },
		{ Dated(TEXT("")), TEXT("") }, { Dated(TEXT("+12.9")), TEXT(""), 12 }, { Dated(TEXT("253402300799")), TEXT(""), 253402300799 } };
	for (const auto& Case : Cases)
	{
		// Shortened because the nested case is more than 100000 characters long.
		SCOPED_TRACE(Exact(Case.Text.Left(60)));
		FServerEntryToken Token;
		FString Error;
		if (Token.FromString(Case.Text, Error))
		{
			EXPECT_EQ(Token.IssueDate.ToUnixTimestamp(), Case.Seconds);
			EXPECT_EQ(Token.PrivilegeLevel, EPrivilegeLevel::Client);
		}
		// Covers both directions: a bad token that is accepted leaves the error empty, and a good
		// one that is refused fills it.
		EXPECT_EQ(Error, Case.Error);
	}
}

TEST_F(Management, HeaderValuesSplitIntoAValueAndAttributes)
{
	// Spaces outside quotes vanish, even within a word, while quoted ones stay. A repeated
	// attribute takes the later value but keeps its first place. An unclosed quote swallows the
	// rest and leaves its attribute without a value, and what follows "=" in the main value is
	// dropped.
	const TPair<const TCHAR*, const char*> Cases[] = { { TEXT(" text/ plain ; charset = utf-8"), "text/plain; charset=utf-8" },
		{ TEXT("form-data; name=\"a \\\"b\"; filename=c d"), "form-data; name=a \"b; filename=cd" }, { TEXT("x;a=1;flag;a=2"), "x; a=2; flag" },
		{ TEXT("x;a=\"open;b=1"), "x; a" }, { TEXT("x=1;a=2"), "x" } };
	for (const auto& [Header, Expected] : Cases)
	{
		FString Value;
		TMap<FString, FString> Attributes;
		HTTPUtilities::ParseHeaderValue(Header, Value, Attributes);
		// Printing the parsed parts again lets one string check the value, the attributes and
		// their order.
		EXPECT_EQ(Exact(FKRRequestPayload(Value, TArray<uint8>(), Attributes).GetContentTypeWithAttributes()), Expected);
	}

	FKRRequestBodyPart Part(TEXT("text/plain"), FString(TEXT("gr\u00fcn")));
	EXPECT_EQ(Part.GetPayloadAsString(), TEXT("gr\u00fcn"));
	Part.SetFormFieldName(TEXT("a\"\r\nEvil: 1"));
	Part.SetAttachmentFilename(TEXT("b\\"));
	// Quotes and backslashes are escaped, and the line break becomes the visible characters \r\n,
	// so a field name cannot start a header line of its own.
	EXPECT_EQ(Exact(Part.GetContentDisposition()), "form-data; name=\"a\\\"\\r\\nEvil: 1\" filename=\"b\\\\\"");
}

TEST_F(Management, TextIsDecodedInItsCharacterSet)
{
	// A closing zero byte is dropped, and so is the odd last byte of UTF-16. Byte 0xa4 is the euro
	// sign in ISO 8859-15 but not in Latin-1, so the named set has to be really applied. Even no
	// bytes at all must overwrite the text.
	const struct
	{
		const TCHAR* Charset;
		TArray<uint8> Bytes;
		const TCHAR* Text;
	} Cases[] = { { TEXT(""), { 'a', 0xfc }, TEXT("a\u00fc") }, { TEXT("UTF-8"), { 0xc3, 0xbc, 0 }, TEXT("\u00fc") }, { TEXT("us-ascii"), { 'a' }, TEXT("a") },
		{ TEXT("utf-16le"), { 0xac, 0x20, 'x' }, TEXT("\u20ac") }, { TEXT("iso-8859-15"), { 0xa4 }, TEXT("\u20ac") }, { TEXT("iso-8859-15"), {}, TEXT("") },
		{ TEXT("marsh-runes"), { 'a' }, TEXT("unchanged") } };
	for (const auto& Case : Cases)
	{
		// The start value shows that an unknown character set leaves the output alone.
		FString Text = TEXT("unchanged");
		HTTPUtilities::DecodeTextPayload(Case.Bytes, Case.Charset, Text);
		EXPECT_EQ(Text, FString(Case.Text)) << Exact(Case.Charset);
	}
}

TEST_F(Management, DamagedTextsAreRefusedWithAReasonOrRead)
{
	for (const TCHAR* Sample : { TEXT("{\"pl\":\"Client\",\"idt\":\"1700000000\",\"x\":[1,{\"y\":null}]}"), TEXT("form-data; name=\"a\\\"b\\\\\"; c=\u00fc") })
	{
		ForEachDamage(FKRRequestPayload(TEXT("text/plain"), FString(Sample)).GetPayload(),
			[](const TArray<uint8>& Bytes)
			{
				FString Error, Text, Value;
				// The bytes are damaged before they are encoded, so the Base64 is valid and the
				// fault reaches the JSON parser. The dot ends the payload and leaves the
				// fingerprint empty.
				const bool bIsRead = FServerEntryToken().FromString(FBase64::Encode(Bytes) + TEXT("."), Error);
				EXPECT_EQ(bIsRead, Error.IsEmpty());
				for (const TCHAR* Charset : { TEXT("utf-8"), TEXT("UTF-16LE"), TEXT("us-ascii"), TEXT("shift_jis") })
				{
					TMap<FString, FString> Attributes;
					// Damaged bytes are no failure for a known character set; the text that comes
					// out then goes through the header parser, which has to cope with it.
					EXPECT_TRUE(HTTPUtilities::DecodeTextPayload(Bytes, Charset, Text));
					HTTPUtilities::ParseHeaderValue(Text, Value, Attributes);
				}
			});
	}
}

TEST_F(Management, WireNamesTheMagicAndAccountIdsFollowTheirRules)
{
	using namespace DedicatedServerUtilities;
	FString Names;
	// The properties come in the order of their declaration. A "b" goes first and then "In" or
	// "Out", so bInstant becomes "stant", while Bytes keeps its capital B and is merely lowered.
	for (const FProperty* Property : TFieldRange<FProperty>(FWireNames::StaticStruct()))
	{
		Names += ConvertPropertyNameForServerAPI(Property) + TEXT(" ");
	}
	EXPECT_EQ(Exact(Names), "playerName serverId isPaused stant dex _count bytes ");

	uint32 Magic = 0;
	int32 NumBits = 0;
	// The text has 8 + 28 + 4 = 40 digits, and the count reports them all. The value keeps the
	// last 32, so the leading ones drop out; the "x" counts as a zero bit, and 1011 is 11.
	SetConsoleVariable(TEXT("net.DS.QueryMagicHeader"), *(TEXT("11111111") + FString::ChrN(28, u'0') + TEXT("1x11")));
	GetServerQueryProtocolMagic(Magic, NumBits);
	EXPECT_EQ(Magic, 11u);
	EXPECT_EQ(NumBits, 40);

	UE::Online::FAccountId Id;
	ASSERT_TRUE(StringToAccountId(TEXT("01ab"), Id));
	// Empty text, an odd number of digits and digits that are not hexadecimal are refused. The
	// next check shows that Id still holds the earlier value.
	EXPECT_FALSE(StringToAccountId(TEXT(""), Id) || StringToAccountId(TEXT("01a"), Id) || StringToAccountId(TEXT("01zz"), Id));
	EXPECT_EQ(Exact(AccountIdToString(Id)), "01AB");
	EXPECT_TRUE(StringToAccountId(TEXT("invalid"), Id) && !Id.IsValid());

	const FKRServerErrorResponse Response = HTTPUtilities::CreateMissingParametersResponse({ TEXT("a"), TEXT("b") }, { { TEXT("c"), TEXT("bad") } }, {});
	// The error is carried in the body, while the HTTP code remains 200.
	EXPECT_TRUE(Response.IsError() && Response.ResponseCode == 200);
	EXPECT_TRUE(Response.ErrorMessage.EndsWith(TEXT("Invalid Parameters:\nc: bad\nMissing Parameters:\na\nb\nAdditional Errors:\n")));
	EXPECT_EQ(Response.ErrorData->Values[TEXT("missingParameters")]->AsArray().Num(), 2);
}

TEST_F(Management, EveryLookUpRunsAllRegistrationsAndTheLaterOneWins)
{
	// Static, so that the lambdas below can use both variables without a capture.
	static const UFunction* const Function = UAnswerRecorder::StaticClass()->FindFunctionByName(TEXT("OnDeleted"));
	static uint64 NumRuns = 0;
	FKRRequestManagerRegistry Registry;
	FKRRequestHandlerFunctionDefinition Found;
	EXPECT_FALSE(Registry.FindHandlerDefinitionForFunction(Function, Found));
	Registry.AddPendingRegistration([](auto& Handlers, auto&) { Handlers.Add({ Function, TEXT("first") }); });
	Registry.AddPendingRegistration([](auto& Handlers, auto&) { Handlers.Add({ Function, TEXT("second"), TEXT(""), 0, ++NumRuns }); });
	// Two look-ups run the second registration twice, so the handler found last carries the flag
	// value 2.
	EXPECT_TRUE(Registry.FindHandlerDefinitionForFunction(Function, Found) && Registry.FindHandlerDefinitionForFunction(Function, Found));
	EXPECT_EQ(Found.RequestName, TEXT("second"));
	EXPECT_EQ(Found.Flags, 2u);
}

TEST_F(Management, KeysAndCertificatesSurviveAnArchiveAndDamageLeavesThemEmpty)
{
	using namespace OSSLDataWrapperSerializers;
	FKeyWrapper Key = MakeKey(), Public, Private, Empty;
	TOSSLDataWrapper<EOSSLDataType::Certificate> Certificate = X509_new(), ReadCertificate;
	// As in MakeKey, the wrapper's own reference keeps the certificate alive from here on.
	X509_free(Certificate.Get());
	X509_gmtime_adj(X509_getm_notBefore(Certificate.Get()), 0);
	X509_gmtime_adj(X509_getm_notAfter(Certificate.Get()), 60);
	X509_set_pubkey(Certificate.Get(), Key.Get());
	// Signing comes last because it covers the fields set before. Ed25519 takes no separate
	// digest, hence the null.
	X509_sign(Certificate.Get(), Key.Get(), nullptr);

	TArray<uint8> Bytes;
	FMemoryWriter Writer(Bytes);
	SerializePublicKey(Writer, Key);
	SerializePrivateKey(Writer, Key);
	SerializePublicKey(Writer, Empty);
	SerializeX509(Writer, Certificate);
	const auto Read = [&](const TArray<uint8>& Source)
	{
		FMemoryReader Reader(Source);
		// Filled on purpose: reading the empty key must clear what the wrapper held before. The
		// calls below have to keep the order in which the writer stored the parts.
		Empty = Key;
		SerializePublicKey(Reader, Public);
		SerializePrivateKey(Reader, Private);
		SerializePublicKey(Reader, Empty);
		SerializeX509(Reader, ReadCertificate);
		return !Reader.IsError();
	};
	ASSERT_TRUE(Read(Bytes) && Public.IsValid() && Private.IsValid() && ReadCertificate.IsValid() && !Empty.IsValid());
	for (EVP_PKEY* Each : { Public.Get(), Private.Get(), X509_get0_pubkey(ReadCertificate.Get()) })
	{
		EXPECT_EQ(Exact(OSSLUtilities::FingerprintPublicKey(Each)), "SHA256:XMVYptgdu5g7uCPZDYMv4GVpws11SIspmYb8NrPVMG8=");
	}

	// A successful read is allowed only at full length, so every prefix must fail. The certificate
	// is the last part, so a failure anywhere has to leave it empty.
	ForEachDamage(Bytes, [&](const TArray<uint8>& Damaged) { EXPECT_TRUE(Read(Damaged) ? Damaged.Num() == Bytes.Num() : !ReadCertificate.IsValid()); });
	// The first four bytes make 2147483647 as a little-endian number, and a single byte follows
	// them.
	EXPECT_FALSE(Read({ 0xff, 0xff, 0xff, 0x7f, 1 }) || Public.IsValid());
}
