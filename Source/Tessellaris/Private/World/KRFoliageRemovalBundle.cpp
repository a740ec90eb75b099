/*
 * Carries the removed foliage of one type in one cell to clients as location hashes. When hashes
 * arrive in ReplicationBuffer, OnHashesReceived has the subsystem remove the matching instances
 * and tells the owning proxy once the count is complete.
 */
#include "World/KRFoliageRemovalBundle.h"

#include "FoliageType.h"
#include "Net/UnrealNetwork.h"
#include "World/KRFoliageRemovalSubsystem.h"
#include "World/KRFoliageStateRepProxy.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFoliageRemovalBundle )

bool FFoliageRemovalHashArray::NetDeltaSerialize( FNetDeltaSerializeInfo& deltaParms )
{
	return FastArrayDeltaSerialize<FFoliageLocationHash, FFoliageRemovalHashArray>( Items, deltaParms, *this );
}

void UKRFoliageRemovalBundle::PostInitProperties()
{
	Super::PostInitProperties();
	// Bound during construction, before replicated data can arrive, so that no hashes are missed.
	ReplicationBuffer.OnHashesAdded.BindUObject( this, &UKRFoliageRemovalBundle::OnHashesReceived );
}

void UKRFoliageRemovalBundle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// These four go out only with the first replication to a client; later changes are not sent.
	DOREPLIFETIME_CONDITION( UKRFoliageRemovalBundle, ReplicationBuffer, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( UKRFoliageRemovalBundle, FoliageType, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( UKRFoliageRemovalBundle, FoliageCell, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( UKRFoliageRemovalBundle, NumHashes, COND_InitialOnly );
}

void UKRFoliageRemovalBundle::OnHashesReceived( TConstArrayView<int32> addedIndices, int32 finalCount )
{
	AKRFoliageStateRepProxy* const Proxy = GetTypedOuter<AKRFoliageStateRepProxy>();
	if( !Proxy )
	{
		return;
	}
	TSet<uint32> Hashes;
	Hashes.Reserve( addedIndices.Num() );
	for( const int32 Index : addedIndices )
	{
		Hashes.Add( ReplicationBuffer.Items[ Index ].Hash );
	}
	AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( Proxy->GetWorld() );
	if( Subsystem && !Hashes.IsEmpty() )
	{
		Subsystem->RemoveFoliageInstanceHashes( nullptr, FoliageCell, FoliageType, Hashes );
	}
	// Hashes may come in parts: with NumHashes at 500, a call with a finalCount of 300 confirms
	// nothing yet.
	if( NumHashes == finalCount )
	{
		Proxy->ConfirmBundle( this );
	}
}
