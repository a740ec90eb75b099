/*
 * Deals damage over time to the owning actor, on the authority only. Registering and unregistering
 * keep one entry per damage class with the actors that cause it, and a tick that runs only while
 * there are entries hits once for each entry whose interval has passed. Unregistering merely marks
 * an entry; the tick drops it after the hits and then updates the player's gas flag and its own
 * enabled state.
 */
#include "DamageTypes/KRDotReceiverComponent.h"

#include "Character/KRCharacterPlayer.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/World.h"
#include "KRGameplayEventTags.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDotReceiverComponent )

FOnDOTReceiverCreated UKRDotReceiverComponent::OnDOTReceiverCreated;

UKRDotReceiverComponent::UKRDotReceiverComponent()
{
	PrimaryComponentTick.bCanEverTick = true;
	// Ticking starts switched off, and UpdateTickState() turns it on with the first entry.
	PrimaryComponentTick.bStartWithTickEnabled = false;
}

void UKRDotReceiverComponent::BeginPlay()
{
	Super::BeginPlay();
	OnDOTReceiverCreated.Broadcast( this );
}

// Off the authority this refuses without a log, while a null class or an invalid source is logged
// as an error. The action is only a word for that message.
bool UKRDotReceiverComponent::CanChangeEntry( const TCHAR* action, const UClass* dotClass, const AActor* sourceActor ) const
{
	if( GetOwnerRole() != ROLE_Authority )
	{
		return false;
	}
	if( !dotClass )
	{
		UE_LOG( LogGame, Error, TEXT( "Trying to %s active DOT with null DotClass on actor \"%s\"" ), action, *GetNameSafe( GetOwner() ) );
		return false;
	}
	if( !IsValid( sourceActor ) )
	{
		UE_LOG( LogGame, Error, TEXT( "Trying to %s active DOT with null SourceActor on actor \"%s\"" ), action, *GetNameSafe( GetOwner() ) );
		return false;
	}
	return true;
}

// The pointer leads into the array, so it must not be used after anything that may add or remove
// entries.
FActiveDOT* UKRDotReceiverComponent::FindEntry( const UClass* dotClass )
{
	return mActiveDOTs.FindByPredicate( [ dotClass ]( const FActiveDOT& entry ) { return *entry.DotClass == dotClass; } );
}

void UKRDotReceiverComponent::RegisterActiveDOT( TSubclassOf<UKRDamageOverTime> DotClass, AActor* SourceActor )
{
	if( !CanChangeEntry( TEXT( "register" ), DotClass, SourceActor ) || !UKRDamageOverTime::ShouldBeAppliedToActor( DotClass, GetOwner() ) )
	{
		return;
	}

	FActiveDOT* Entry = FindEntry( DotClass );
	const bool IsNew = !Entry;
	if( IsNew )
	{
		Entry = &mActiveDOTs.AddDefaulted_GetRef();
		Entry->DotClass = DotClass;
		// The clock starts now, so the first hit waits a full interval: registered at 10 s with an
		// interval of 2 s, it lands on the first tick after 12 s.
		Entry->LastDamageTime = static_cast<float>( GetWorld()->GetTimeSeconds() );
	}
	Entry->SourceActors.AddUnique( SourceActor );
	// A source that leaves and comes back before the next tick revives its old entry, whose clock
	// runs on.
	Entry->PendingRemoval = false;
	UpdateTickState();

	const AKRCharacterPlayer* const Player = GetOwner<AKRCharacterPlayer>();
	if( IsNew && DotClass.GetDefaultObject()->mIsRelevantToPeakGameplayAchievement && Player && Player->GetKRPlayerController() )
	{
		KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::TopOfTheWorldEntered, Player->GetKRPlayerController() );
	}
}

void UKRDotReceiverComponent::UnregisterActiveDOT( TSubclassOf<UKRDamageOverTime> DotClass, AActor* SourceActor )
{
	if( !CanChangeEntry( TEXT( "unregister" ), DotClass, SourceActor ) )
	{
		return;
	}
	if( FActiveDOT* const Entry = FindEntry( DotClass ) )
	{
		Entry->SourceActors.Remove( SourceActor );
		Entry->PendingRemoval = Entry->SourceActors.IsEmpty();
	}
}

void UKRDotReceiverComponent::UpdateTickState()
{
	const bool ShouldTick = !mActiveDOTs.IsEmpty();
	if( GetOwnerRole() == ROLE_Authority && IsComponentTickEnabled() != ShouldTick )
	{
		SetComponentTickEnabled( ShouldTick );
	}
}

void UKRDotReceiverComponent::TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction )
{
	Super::TickComponent( deltaTime, tickType, thisTickFunction );
	if( GetOwnerRole() != ROLE_Authority )
	{
		return;
	}

	// A hit may add and remove entries, so each one is looked up by its class when its turn comes.
	TArray<const UClass*, TInlineAllocator<4>> DotClasses;
	for( const FActiveDOT& Entry : mActiveDOTs )
	{
		DotClasses.Add( Entry.DotClass );
	}
	for( const UClass* const DotClass : DotClasses )
	{
		ApplyDamageIfDue( DotClass );
	}

	// Entries without a class must go before the gas check, which reads the default object of each
	// entry's class.
	mActiveDOTs.RemoveAll( []( const FActiveDOT& entry ) { return entry.PendingRemoval || entry.SourceActors.IsEmpty() || !entry.DotClass; } );
	UpdateGasState();
	UpdateTickState();
}

void UKRDotReceiverComponent::ApplyDamageIfDue( const UClass* dotClass )
{
	AActor* const Owner = GetOwner();
	FActiveDOT* const Entry = FindEntry( dotClass );
	if( !Entry || !dotClass || !IsValid( Owner ) )
	{
		return;
	}

	Entry->SourceActors.RemoveAll( []( const AActor* source ) { return !IsValid( source ); } );
	// This default object does not live in the entry, so its list of damage types can still be
	// read once the entry is gone.
	const UKRDamageOverTime* const Dot = Entry->DotClass.GetDefaultObject();
	const double Now = GetWorld()->GetTimeSeconds();
	if( Entry->SourceActors.IsEmpty() || Now - Entry->LastDamageTime <= Dot->mDamageInterval )
	{
		return;
	}

	// The sources take turns, one per interval, so more sources do not mean more hits. The modulo
	// also fits an index left from a longer list: with a next index of 2 and one source left, 2 %
	// 1 gives 0.
	const int32 SourceIndex = Entry->NextSourceIndex % Entry->SourceActors.Num();
	AActor* const Source = Entry->SourceActors[ SourceIndex ];
	Entry->NextSourceIndex = SourceIndex + 1;
	Entry->LastDamageTime = static_cast<float>( Now );

	// From the first hit on, the entry may be gone.
	const FHitResult Hit( Owner, nullptr, Owner->GetActorLocation(), ( Source->GetActorLocation() - Owner->GetActorLocation() ).GetSafeNormal() );
	for( UKRDamageType* const DamageType : Dot->mDamageTypes )
	{
		if( DamageType )
		{
			DamageType->ProcessDamage( Hit, Source->GetInstigatorController(), Source, DamageType->mDamageAmount, {} );
		}
	}
}

void UKRDotReceiverComponent::UpdateGasState() const
{
	AKRCharacterPlayer* const Player = GetOwner<AKRCharacterPlayer>();
	const bool IsInGas = mActiveDOTs.ContainsByPredicate( []( const FActiveDOT& entry ) { return entry.DotClass.GetDefaultObject()->IsGas(); } );
	if( IsValid( Player ) && Player->GetIsInGasCloud() != IsInGas )
	{
		Player->SetIsInGasCloud( IsInGas );
	}
}
