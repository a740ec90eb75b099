/*
 * Holds a player's identity as an offline id plus at most one account id per online service, and
 * moves it to and from an archive or a lowercase hex string. The hex form is the archive form
 * written to memory, so both share one layout: offline id, account count, then the entries. The
 * free functions at the end compare and combine two identities by looking up accounts under the
 * same service key.
 */
#include "Online/KRClientIdentity.h"

#include "Online/KROnlineAccounts.h"
#include "Save/KRArchiveCount.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRClientIdentity )

/** Writes or reads one account entry: the service, the number of bytes, and the bytes. */
static void SerializeIdentityAccount( FArchive& ar, UE::Online::FAccountId& accountId )
{
	// When loading, accountId is still a default id, so the service and bytes taken from it here
	// are placeholders that the reads below overwrite.
	const UE::Online::FOnlineIdRegistryRegistry& Registry = UE::Online::FOnlineIdRegistryRegistry::Get();
	uint8 Service = uint8( accountId.GetOnlineServicesType() );
	TArray<uint8> Data = Registry.ToReplicationData( accountId );
	int32 NumBytes = Data.Num();
	ar << Service << NumBytes;
	// The count may come from the archive and sizes the array below, so it has to pass the check
	// first. On refusal accountId stays as it was passed in.
	if( !CheckArchiveCount( ar, NumBytes ) )
	{
		return;
	}
	// Changes nothing when saving, since the array already has this size. When loading, it makes
	// the room that Serialize writes into.
	Data.SetNumZeroed( NumBytes );
	ar.Serialize( Data.GetData(), NumBytes );
	if( ar.IsLoading() )
	{
		accountId = Registry.ToAccountId( UE::Online::EOnlineServices( Service ), Data );
	}
}

void FClientIdentityInfo::AddAccountId( const UE::Online::FAccountId& accountId )
{
	// Invalid ids are dropped, so an entry that could not be loaded takes no slot. A second valid
	// id for the same service replaces the first.
	if( accountId.IsValid() )
	{
		AccountIds.Add( accountId.GetOnlineServicesType(), accountId );
	}
}

bool FClientIdentityInfo::Serialize( FArchive& ar )
{
	int32 NumAccounts = AccountIds.Num();
	ar << OfflineId << NumAccounts;
	if( !ar.IsLoading() )
	{
		for( auto& Account : AccountIds )
		{
			SerializeIdentityAccount( ar, Account.Value );
		}
		return true;
	}

	AccountIds.Empty();
	// The last argument is the size of the smallest entry: 1 byte of service and 4 of length, 5 in
	// all, for an id without data.
	if( CheckArchiveCount( ar, NumAccounts, sizeof( uint8 ) + sizeof( int32 ) ) )
	{
		for( int32 Index = 0; Index < NumAccounts && !ar.IsError(); ++Index )
		{
			UE::Online::FAccountId AccountId;
			SerializeIdentityAccount( ar, AccountId );
			AddAccountId( AccountId );
		}
	}
	// A failed read leaves a default identity, not half of the accounts. The method still returns
	// true, so callers must look at the archive's error state, as FromHexString does.
	if( ar.IsError() )
	{
		*this = FClientIdentityInfo();
	}
	return true;
}

FString FClientIdentityInfo::ToHexString() const
{
	TArray<uint8> Bytes;
	FMemoryWriter Writer( Bytes );
	// Serialize is not const, because it also loads, so this const method streams a copy.
	FClientIdentityInfo Copy = *this;
	Writer << Copy;
	return BytesToHexLower( Bytes.GetData(), Bytes.Num() );
}

TOptional<FClientIdentityInfo> FClientIdentityInfo::FromHexString( const FString& text )
{
	// Text of odd length or with a character that is not hex parses to no bytes. The first read
	// then runs past the end and sets the reader's error, and the result is unset.
	const TArray<uint8> Bytes = KRParseHexBytes( text );
	FClientIdentityInfo Identity;
	FMemoryReader Reader( Bytes );
	Reader << Identity;
	if( Reader.IsError() )
	{
		return {};
	}
	return Identity;
}

bool FClientIdentityInfo::operator==( const FClientIdentityInfo& other ) const
{
	for( const auto& Account : AccountIds )
	{
		// FindRef gives a default id for a service the other side lacks, and that differs from any
		// valid id. Checking one direction is enough, because the counts must be equal too.
		if( other.AccountIds.FindRef( Account.Key ) != Account.Value )
		{
			return false;
		}
	}
	return OfflineId == other.OfflineId && AccountIds.Num() == other.AccountIds.Num();
}

float KRClientIdentityMatchScore( const FClientIdentityInfo& joining, const FClientIdentityInfo& stored )
{
	int32 NumShared = 0;
	int32 NumAgreeing = 0;
	for( const auto& Account : joining.AccountIds )
	{
		if( const UE::Online::FAccountId* const StoredId = stored.AccountIds.Find( Account.Key ) )
		{
			++NumShared;
			NumAgreeing += *StoredId == Account.Value ? 1 : 0;
		}
	}
	// Shared services decide alone, and the offline ids are then ignored. If all shared ids agree
	// the score is 1, even when only one of three services is shared. With three joining accounts,
	// two shared and one agreeing, it is 1 / 3, about 0.33.
	if( NumShared > 0 )
	{
		return NumAgreeing == NumShared ? 1.f : float( NumAgreeing ) / float( joining.AccountIds.Num() );
	}
	if( joining.OfflineId != stored.OfflineId )
	{
		return 0.f;
	}
	// Where there are accounts, a match of the offline id alone ranks just below a match of the accounts.
	return joining.AccountIds.IsEmpty() && stored.AccountIds.IsEmpty() ? 1.f : 0.99f;
}

FClientIdentityInfo KRMergeClientIdentity( const FClientIdentityInfo& preferred, const FClientIdentityInfo& other )
{
	// Starts from the other identity and writes the preferred one over it, so accounts that only
	// the other has survive. An empty preferred offline id does not erase the other's.
	FClientIdentityInfo Merged = other;
	if( !preferred.OfflineId.IsEmpty() )
	{
		Merged.OfflineId = preferred.OfflineId;
	}
	for( const auto& Account : preferred.AccountIds )
	{
		Merged.AccountIds.Add( Account.Key, Account.Value );
	}
	return Merged;
}

FClientIdentityInfo KRSubtractClientIdentity( const FClientIdentityInfo& identity, const FClientIdentityInfo& other )
{
	FClientIdentityInfo Rest;
	if( identity.OfflineId != other.OfflineId )
	{
		Rest.OfflineId = identity.OfflineId;
	}
	for( const auto& Account : identity.AccountIds )
	{
		const UE::Online::FAccountId* const OtherId = other.AccountIds.Find( Account.Key );
		if( OtherId && *OtherId != Account.Value )
		{
			Rest.AccountIds.Add( Account.Key, Account.Value );
		}
	}
	return Rest;
}
