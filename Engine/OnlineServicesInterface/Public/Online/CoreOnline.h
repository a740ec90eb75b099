#pragma once

#include "CoreMinimal.h"
#include "Misc/Crc.h"

namespace UE::Online
{

	/** The services that can identify an account. The numbers are written to saves and sent over the network. */
	enum class EOnlineServices : uint8
	{
		Null,
		Epic,
		Xbox,
		PSN,
		Nintendo,
		Unused,
		Steam,
		Google,
		GooglePlay,
		Apple,
		AppleGameKit,
		Samsung,
		Oculus,
		Tencent,
		None = 253,
		Platform = 254,
		Default = 255,
	};

	ONLINESERVICESINTERFACE_API const TCHAR* LexToString(EOnlineServices Value);

	namespace OnlineIdHandleTags
	{
		struct FAccount
		{};
		struct FSession
		{};
	}

	/** An id of which only its online service knows the meaning. Other code can only compare it. */
	template<typename IdType> class TOnlineId
	{
	public:
		TOnlineId() = default;
		TOnlineId(EOnlineServices InServices, TArray<uint8> InData)
			: Data(MoveTemp(InData))
			, Services(InServices)
		{}

		bool IsValid() const { return Data.Num() > 0; }
		EOnlineServices GetOnlineServicesType() const { return Services; }
		/** Returns the bytes that are written to saves and sent over the network. */
		const TArray<uint8>& GetReplicationData() const { return Data; }

		friend bool operator==(const TOnlineId& A, const TOnlineId& B) { return A.Services == B.Services && A.Data == B.Data; }
		friend bool operator!=(const TOnlineId& A, const TOnlineId& B) { return !(A == B); }
		friend uint32 GetTypeHash(const TOnlineId& Id) { return FCrc::MemCrc32(Id.Data.GetData(), Id.Data.Num(), uint32(Id.Services)); }

	private:
		TArray<uint8> Data;
		EOnlineServices Services = EOnlineServices::Null;
	};

	using FAccountId = TOnlineId<OnlineIdHandleTags::FAccount>;
	using FOnlineSessionId = TOnlineId<OnlineIdHandleTags::FSession>;

	/**
	 * Converts between account ids and the bytes that stand for them in saves and on the network.
	 *
	 * It knows the services from a local table. An id carries its own bytes, so the ids that strangers send take no lasting memory.
	 */
	class ONLINESERVICESINTERFACE_API FOnlineIdRegistryRegistry
	{
	public:
		static FOnlineIdRegistryRegistry& Get();

		/** Returns an invalid id for an unknown service, and for data that is empty or longer than any service's ids. */
		FAccountId ToAccountId(EOnlineServices Services, const TArray<uint8>& RepData) const;
		TArray<uint8> ToReplicationData(const FAccountId& AccountId) const { return AccountId.GetReplicationData(); }
		/** Returns the id as its service writes it: the bytes themselves if they are text, and otherwise in hexadecimal. */
		FString ToString(const FAccountId& AccountId) const;
	};

	/** Returns a text such as "Epic:0011aabb", or an empty one for an invalid id. */
	ONLINESERVICESINTERFACE_API FString ToString(const FAccountId& Id);
	ONLINESERVICESINTERFACE_API FString ToLogString(const FAccountId& Id);

} // namespace UE::Online
