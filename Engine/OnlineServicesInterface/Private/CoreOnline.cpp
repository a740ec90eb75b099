/*
 * Builds account ids from received bytes and writes them as text. ToAccountId checks the service
 * and the length before it makes an id. The registry's ToString writes only the id's bytes, while
 * the free ToString puts the service name in front and serves ToLogString. The registry object has
 * no fields, so its calls leave nothing behind for later ones.
 */
#include "Online/CoreOnline.h"

#include "Algo/AllOf.h"

namespace UE::Online
{

	const TCHAR* LexToString(EOnlineServices Value)
	{
		switch (Value)
		{
		case EOnlineServices::Null: return TEXT("Null");
		case EOnlineServices::Epic: return TEXT("Epic");
		case EOnlineServices::Xbox: return TEXT("Xbox");
		case EOnlineServices::PSN: return TEXT("PSN");
		case EOnlineServices::Nintendo: return TEXT("Nintendo");
		case EOnlineServices::Steam: return TEXT("Steam");
		case EOnlineServices::Google: return TEXT("Google");
		case EOnlineServices::GooglePlay: return TEXT("GooglePlay");
		case EOnlineServices::Apple: return TEXT("Apple");
		case EOnlineServices::AppleGameKit: return TEXT("AppleGameKit");
		case EOnlineServices::Samsung: return TEXT("Samsung");
		case EOnlineServices::Oculus: return TEXT("Oculus");
		case EOnlineServices::Tencent: return TEXT("Tencent");
		case EOnlineServices::Platform: return TEXT("Platform");
		case EOnlineServices::Default: return TEXT("Default");
		// Unused and any number without an enumerator end here too, so the result is never null.
		default: return TEXT("None");
		}
	}

	FOnlineIdRegistryRegistry& FOnlineIdRegistryRegistry::Get()
	{
		static FOnlineIdRegistryRegistry Registry;
		return Registry;
	}

	FAccountId FOnlineIdRegistryRegistry::ToAccountId(EOnlineServices Services, const TArray<uint8>& RepData) const
	{
		constexpr int32 MaxIdBytes = 255;
		// The special values from 253 up fail the comparison, but Unused lies inside the range and
		// needs its own test. Null passes.
		const bool bIsKnownService = Services <= EOnlineServices::Tencent && Services != EOnlineServices::Unused;
		return bIsKnownService && !RepData.IsEmpty() && RepData.Num() <= MaxIdBytes ? FAccountId(Services, RepData) : FAccountId();
	}

	FString FOnlineIdRegistryRegistry::ToString(const FAccountId& AccountId) const
	{
		const TArray<uint8>& Bytes = AccountId.GetReplicationData();
		// Text means bytes 33 to 126, so a space already forces hexadecimal: 41 42 gives "AB", but
		// 41 20 gives "4120".
		const bool bIsText = Algo::AllOf(Bytes, [](uint8 Byte) { return Byte > ' ' && Byte < 127; });
		return bIsText ? FString(Bytes.Num(), reinterpret_cast<const ANSICHAR*>(Bytes.GetData())) : BytesToHexLower(Bytes.GetData(), Bytes.Num());
	}

	FString ToString(const FAccountId& Id)
	{
		return Id.IsValid() ? FString::Printf(TEXT("%s:%s"), LexToString(Id.GetOnlineServicesType()),
								  *BytesToHex(Id.GetReplicationData().GetData(), Id.GetReplicationData().Num()))
							: FString();
	}

	FString ToLogString(const FAccountId& Id) { return Id.IsValid() ? ToString(Id) : FString(TEXT("Invalid")); }

} // namespace UE::Online
