#pragma once

#include "CoreMinimal.h"
#include "Online/CoreOnline.h"
#include "UObject/Class.h"
#include "KRClientIdentity.generated.h"

/**
 * What a server recognises a returning player by. The client sends it in the login URL, and the player state saves it.
 *
 * Offline ids are compared without regard to case.
 */
USTRUCT()
struct TESSELLARIS_API FClientIdentityInfo
{
	GENERATED_BODY()

	/** The name of the login URL option whose value is ToHexString. */
	static constexpr const TCHAR* LoginOption = TEXT( "ClientIdentity" );

	bool IsEmpty() const { return OfflineId.IsEmpty() && AccountIds.IsEmpty(); }
	/** Adds a valid account id, in place of an earlier one of the same service. An invalid id is ignored. */
	void AddAccountId( const UE::Online::FAccountId& accountId );

	/** Returns the serialized identity as lower-case hexadecimal text. */
	FString ToHexString() const;
	/** Reads what ToHexString wrote. Returns no value if the text is not hexadecimal or its bytes are not an identity. */
	static TOptional<FClientIdentityInfo> FromHexString( const FString& text );

	/** Writes or reads the identity. A failed read leaves it empty. */
	bool Serialize( FArchive& ar );
	friend FArchive& operator<<( FArchive& ar, FClientIdentityInfo& identity )
	{
		identity.Serialize( ar );
		return ar;
	}

	bool operator==( const FClientIdentityInfo& other ) const;

	/** Identifies the player without any online service. */
	UPROPERTY( SaveGame )
	FString OfflineId;

	TMap<UE::Online::EOnlineServices, UE::Online::FAccountId> AccountIds;
};

template<> struct TStructOpsTypeTraits<FClientIdentityInfo> : public TStructOpsTypeTraitsBase2<FClientIdentityInfo>
{
	enum
	{
		WithSerializer = true,
		WithIdenticalViaEquality = true
	};
};

/**
 * Rates from 0 to 1 how well a stored identity matches that of a joining player.
 *
 * The accounts of the services that both have decide. Without such a service, the offline ids do.
 */
TESSELLARIS_API float KRClientIdentityMatchScore( const FClientIdentityInfo& joining, const FClientIdentityInfo& stored );

/** Returns the preferred identity, with its gaps filled from the other one. */
TESSELLARIS_API FClientIdentityInfo KRMergeClientIdentity( const FClientIdentityInfo& preferred, const FClientIdentityInfo& other );

/** Returns the parts of an identity that conflict with the other one. Accounts of services that the other one lacks are dropped too. */
TESSELLARIS_API FClientIdentityInfo KRSubtractClientIdentity( const FClientIdentityInfo& identity, const FClientIdentityInfo& other );
