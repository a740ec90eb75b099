#pragma once

#include "KRRemoteCallObject.h"
#include "Signs/KRSignData.h"
#include "KRSignDataRemoteCallObject.generated.h"

class AKRBuildableWidgetSign;
class UPackageMap;

/** A client's request for the content of some signs, or the server's answer. */
USTRUCT()
struct TESSELLARIS_API FSignRPC_Data
{
	GENERATED_BODY()

	/** Writes an answer from the content that the signs have at this moment, and leaves out those that are destroyed. The alpha of the colours is not sent. */
	bool NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success );

	/** The signs that are asked for, or that are to be answered. */
	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableWidgetSign>> Signs;

	/** Filled when an answer is read. The entry of a sign that the client does not know has a null key. */
	UPROPERTY()
	TMap<TObjectPtr<AKRBuildableWidgetSign>, FPrefabSignData> SignToDataMap;

	bool IsResponse = false;
};

template<> struct TStructOpsTypeTraits<FSignRPC_Data> : public TStructOpsTypeTraitsBase2<FSignRPC_Data>
{
	enum
	{
		WithNetSerializer = true
	};
};

/** A client's edit of one sign. */
USTRUCT()
struct TESSELLARIS_API FClientSetSignData
{
	GENERATED_BODY()

	bool NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success );

	UPROPERTY()
	TObjectPtr<AKRBuildableWidgetSign> Sign;

	UPROPERTY()
	FPrefabSignData SignData;
};

template<> struct TStructOpsTypeTraits<FClientSetSignData> : public TStructOpsTypeTraitsBase2<FClientSetSignData>
{
	enum
	{
		WithNetSerializer = true
	};
};

/** Carries the content of widget signs to a client that asks for it, and that client's edits to the server. */
UCLASS()
class TESSELLARIS_API UKRSignDataRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	/** The most bytes that a client's edit may make one sign take in an answer. */
	static constexpr int32 MaxEntryBytes = 64 * 1024;
	/**
	 * Once a client's answers of one frame hold this many bytes, further signs are left out. A few small requests could otherwise make the server write
	 * gigabytes. A client that keeps to one request of the default size stays far below it.
	 */
	static constexpr int32 MaxAnswerBytesPerFrame = 32 * MaxEntryBytes;

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Answers each sign once. It always answers, even if none of the signs is left, because the client sends no other request until then. */
	UFUNCTION( Server, Reliable )
	void Server_RequestSignData( const FSignRPC_Data& request );

	UFUNCTION( Client, Reliable )
	void Client_RequestSignDataResponse( const FSignRPC_Data& response );

	/** Applies an edit, unless one of its numbers is not finite or the sign would outgrow MaxEntryBytes. An edit without a layout keeps the sign's. */
	UFUNCTION( Server, Reliable )
	void Server_SetSignData( const FClientSetSignData& edit );

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRSignDataRemoteCallObject = false;

	/** The frame of the last answer, and the bytes of all signs that were answered in it. */
	uint64 mAnswerFrame = 0;
	int32 mAnswerBytesInFrame = 0;
};
