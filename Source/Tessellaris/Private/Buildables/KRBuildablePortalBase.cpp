/*
 * Links portals in mutual pairs on the server, keeps the traversable flag equal at both ends, and
 * turns production and recent teleports into a power target. MakeLinkToPortal and
 * DisconnectLinkedPortal write both ends in one call, so a link can be read from either side.
 * RepairLoadedLink brings back that symmetry at the start of play, and the blueprint hooks lift
 * out a link that crosses a designer's border while it is serialized. The factory tick ends by
 * copying the power state into a locked snapshot, which a partner reads instead of the live
 * fields.
 */
#include "Buildables/KRBuildablePortalBase.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/Texture2D.h"
#include "KRActorIndex.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInterface.h"
#include "Misc/ScopeLock.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRPowerInfoComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePortalBase )

void AKRBuildablePortalBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePortalBase, mLinkedPortal );
	DOREPLIFETIME( AKRBuildablePortalBase, mIsPortalTraversable );
	DOREPLIFETIME( AKRBuildablePortalBase, mPortalName );
}

void AKRBuildablePortalBase::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		// The link is settled before the portal gets its representation and its consumption
		// targets.
		RepairLoadedLink();
		AddAsRepresentation();
	}
	Factory_UpdateMaxPowerConsumption();
	Factory_UpdatePowerConsumption();
}

void AKRBuildablePortalBase::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// A portal can be destroyed without being dismantled, and its partner must not stay linked to it.
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		// Other reasons for the end of play, such as an unloaded level, leave the link as it is.
		DisconnectLinkedPortal();
	}
	Super::EndPlay( endPlayReason );
	RemoveAsRepresentation();
}

void AKRBuildablePortalBase::Dismantle_Implementation()
{
	Super::Dismantle_Implementation();
	// If the actor is destroyed after this, EndPlay asks for the same again and returns early,
	// because the link is already null.
	DisconnectLinkedPortal();
}

void AKRBuildablePortalBase::SetPortalName( const FText& name )
{
	// A call on a client does nothing. Clients get the new name through replication.
	if( HasAuthority() )
	{
		mPortalName = name;
		ForceNetUpdate();
		UpdateRepresentation();
	}
}

// --- Links ---

void AKRBuildablePortalBase::PopulatePortalLinkCandidates( TArray<FKRPortalLinkCandidate>& out_candidates ) const
{
	for( AKRBuildablePortalBase* const Portal : UKRActorIndex::Find<AKRBuildablePortalBase>( GetWorld() ) )
	{
		// Portals that cannot be linked are listed too, with the state that says why.
		out_candidates.Add( { Portal, CanLinkToPortal( Portal ) } );
	}
}

// Judges the other portal alone and needs it to be non-null. A link that this portal already has
// is not looked at, so callers must test that themselves. With A and B linked, A gets Available
// for B even if B has no power, while C gets AlreadyLinked for B.
EKRPortalLinkCandidateState AKRBuildablePortalBase::CanLinkToPortal( const AKRBuildablePortalBase* otherPortal ) const
{
	if( otherPortal == this )
	{
		return EKRPortalLinkCandidateState::ThisPortal;
	}
	if( otherPortal->mLinkedPortal )
	{
		return otherPortal->mLinkedPortal == this ? EKRPortalLinkCandidateState::Available : EKRPortalLinkCandidateState::AlreadyLinked;
	}
	return otherPortal->HasPower() ? EKRPortalLinkCandidateState::Available : EKRPortalLinkCandidateState::HasNoPower;
}

void AKRBuildablePortalBase::MakeLinkToPortal( AKRBuildablePortalBase* otherPortal )
{
	// Both ends must be free. The links are tested here as well because CanLinkToPortal reports
	// the current partner as Available, and IsValid comes first because CanLinkToPortal
	// dereferences its argument.
	if( !IsValid( otherPortal ) || !HasAuthority() || mLinkedPortal || otherPortal->mLinkedPortal
		|| CanLinkToPortal( otherPortal ) != EKRPortalLinkCandidateState::Available )
	{
		return;
	}
	// Both pointers are set before anything is notified, so a handler on either side finds the
	// finished link. The notifies are called by hand because the engine runs C++ ones on clients
	// only.
	mLinkedPortal = otherPortal;
	otherPortal->mLinkedPortal = this;
	OnRep_LinkedPortal();
	otherPortal->OnRep_LinkedPortal();
	OnMadeLinkToPortal( otherPortal );
	otherPortal->OnMadeLinkToPortal( this );
	ForceNetUpdate();
	otherPortal->ForceNetUpdate();
}

void AKRBuildablePortalBase::DisconnectLinkedPortal()
{
	// Kept in a local, since the member is cleared before the partner has been notified.
	AKRBuildablePortalBase* const Partner = mLinkedPortal;
	if( !Partner || !HasAuthority() )
	{
		return;
	}
	check( mLinkedPortal->mLinkedPortal == this );
	// Has to run while the link stands, because SetPairTraversable asserts a mutual link and
	// reaches the partner through it.
	ResetPortalTraversable();

	mLinkedPortal = nullptr;
	Partner->mLinkedPortal = nullptr;
	OnRep_LinkedPortal();
	Partner->OnRep_LinkedPortal();
	OnLinkedPortalDisconnected();
	Partner->OnLinkedPortalDisconnected();
	ForceNetUpdate();
	Partner->ForceNetUpdate();
}

void AKRBuildablePortalBase::SetPairTraversable( bool isTraversable )
{
	// Asking for the state that is already set returns before the checks, so it is allowed without
	// a link.
	if( !HasAuthority() || mIsPortalTraversable == isTraversable )
	{
		return;
	}
	check( mLinkedPortal != nullptr && mLinkedPortal->mLinkedPortal == this );
	check( mLinkedPortal->mIsPortalTraversable == mIsPortalTraversable );
	// The local keeps the second call independent of whatever the first one's notify does to the
	// link.
	AKRBuildablePortalBase* const Partner = mLinkedPortal;
	SetPortalTraversableInternal( isTraversable );
	Partner->SetPortalTraversableInternal( isTraversable );
}

void AKRBuildablePortalBase::SetPortalTraversableInternal( bool isNowTraversable )
{
	// Closing is allowed without a link, opening is not.
	check( !isNowTraversable || mLinkedPortal != nullptr );
	mIsPortalTraversable = isNowTraversable;
	OnRep_PortalTraversable();
	ForceNetUpdate();
}

void AKRBuildablePortalBase::RepairLoadedLink()
{
	// A portal linked to itself would pass the test for a link back, so it has a test of its own.
	// If A points to B but B points to C, A drops its link and B is left alone.
	if( mLinkedPortal && ( !IsValid( mLinkedPortal ) || mLinkedPortal == this || mLinkedPortal->mLinkedPortal != this ) )
	{
		UE_LOG( LogFactory, Warning, TEXT( "The portal '%s' drops its link to '%s', which is not linked back." ), *GetName(), *mLinkedPortal->GetName() );
		mLinkedPortal = nullptr;
	}
	// The flag survives only if both ends have it, and the result goes to both. Open here and
	// closed there becomes closed on both, which restores the equality that SetPairTraversable
	// asserts.
	mIsPortalTraversable = mIsPortalTraversable && mLinkedPortal && mLinkedPortal->mIsPortalTraversable;
	if( mLinkedPortal )
	{
		mLinkedPortal->mIsPortalTraversable = mIsPortalTraversable;
	}
}

void AKRBuildablePortalBase::PreSerializedToBlueprint()
{
	Super::PreSerializedToBlueprint();
	if( mLinkedPortal && mLinkedPortal->GetBlueprintDesigner() != GetBlueprintDesigner() )
	{
		// Only this end is cleared. The partner still points here, so the link is one-sided until
		// PostSerializedToBlueprint puts it back.
		mPortalOutsideBlueprint = mLinkedPortal;
		mLinkedPortal = nullptr;
	}
}

void AKRBuildablePortalBase::PostSerializedToBlueprint()
{
	Super::PostSerializedToBlueprint();
	if( mPortalOutsideBlueprint.IsValid() )
	{
		mLinkedPortal = mPortalOutsideBlueprint.Get();
	}
	mPortalOutsideBlueprint.Reset();
}

// --- The factory tick ---

void AKRBuildablePortalBase::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( mTeleportPowerConsumptionTimeLeft > 0.f )
	{
		// Taking off at most what is left ends at exactly zero, which
		// GetProducingPowerConsumptionBase compares against. With 0.02 left and a dt of 0.05, 0.02
		// is taken off.
		mTeleportPowerConsumptionTimeLeft -= FMath::Min( mTeleportPowerConsumptionTimeLeft, dt );
		Factory_UpdatePowerConsumption();
	}

	// Filling the snapshot may take the partner's lock, so it is done before this portal's is taken.
	FKRPortalCachedFactoryTickData Snapshot;
	FillCachedFactoryTickData( Snapshot );
	const FScopeLock Lock( &mCachedFactoryTickDataLock );
	mCachedFactoryTickData = Snapshot;
}

void AKRBuildablePortalBase::FillCachedFactoryTickData( FKRPortalCachedFactoryTickData& out_data ) const
{
	out_data.mCachedHasPower = Factory_HasPower();
	out_data.mCachedIsProducing = IsProducing();
	out_data.mCachedPowerConsumption = GetProducingPowerConsumption();
}

FKRPortalCachedFactoryTickData AKRBuildablePortalBase::GetCachedFactoryTickData_ThreadSafe() const
{
	// The copy is made under the lock, so a reader on another thread cannot get a mix of two
	// ticks.
	const FScopeLock Lock( &mCachedFactoryTickDataLock );
	FKRPortalCachedFactoryTickData Snapshot = mCachedFactoryTickData;
	Snapshot.mCachedCurrentHeatUpProgress = 0.f;
	return Snapshot;
}

// --- Power ---

float AKRBuildablePortalBase::GetProducingPowerConsumptionBase() const
{
	// The larger value counts, not the sum. A teleport at 500 over a base of 200 gives 500, over a
	// base of 800 it gives 800.
	return FMath::Max( mTeleportPowerConsumptionTimeLeft != 0.f ? mTeleportPowerConsumption : 0.f, GetProducingPowerConsumptionBase_ForPortal() );
}

void AKRBuildablePortalBase::Factory_UpdatePowerConsumption()
{
	if( mPowerInfo )
	{
		mPowerInfo->SetTargetConsumption( IsProducing() ? GetProducingPowerConsumption() : GetIdlePowerConsumption() );
	}
}

void AKRBuildablePortalBase::Factory_UpdateMaxPowerConsumption()
{
	if( mPowerInfo )
	{
		mPowerInfo->SetMaximumTargetConsumption( GetMaximumPowerConsumption() );
	}
}

float AKRBuildablePortalBase::CalculatePowerConsumptionForDistance( float distance ) const
{
	return mPowerConsumptionPerTeleportOverDistance.GetRichCurveConst()->Eval( distance );
}

float AKRBuildablePortalBase::GetEstimatedPowerConsumptionForTeleport() const
{
	if( !mLinkedPortal )
	{
		return 0.f;
	}
	FTransform Here, There;
	GetPortalSurfaceTransform( Here );
	mLinkedPortal->GetPortalSurfaceTransform( There );
	// Engine units are centimetres by default, so the curve is read in kilometres: 250000 units
	// give 2.5.
	return CalculatePowerConsumptionForDistance( static_cast<float>( FVector::Dist( Here.GetLocation(), There.GetLocation() ) / 100. / 1000. ) );
}

// --- Travel ---

void AKRBuildablePortalBase::GetPortalSurfaceTransform_Implementation( FTransform& out_transform ) const { out_transform = GetActorTransform(); }

void AKRBuildablePortalBase::OnPlayerTeleportBegin_Implementation( AKRCharacterPlayer* player, AKRBuildablePortalBase* toPortal, float totalTravelDistance )
{
	// This event is given the destination and the completion event the origin. Both put the charge
	// on the portal they are called on.
	OnPlayerTeleportOverDistance( totalTravelDistance );
}

void AKRBuildablePortalBase::OnPlayerTeleportComplete_Implementation(
	AKRCharacterPlayer* player, AKRBuildablePortalBase* fromPortal, float totalTravelDistance )
{
	OnPlayerTeleportOverDistance( totalTravelDistance );
}

void AKRBuildablePortalBase::OnPlayerTeleportOverDistance( float distance )
{
	if( HasAuthority() && HasPower() )
	{
		// The charge lasts one second of factory ticks. Another teleport within that second
		// replaces the consumption and restarts the time, it does not add to them.
		mTeleportPowerConsumption = CalculatePowerConsumptionForDistance( distance );
		mTeleportPowerConsumptionTimeLeft = 1.f;
		Factory_UpdatePowerConsumption();
	}
}
