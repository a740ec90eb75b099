#include "Rendering/KROutlineComponent.h"

#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Engine/World.h"
#include "Factory/KRBuildEffectActor.h"
#include "GameFramework/PlayerController.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "KROutlineRules.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KROutlineComponent )

namespace KROutline
{
	static bool IsAlive( const AActor* actor ) { return IsValid( actor ) && !actor->IsActorBeingDestroyed(); }

	static void SetColor( UPrimitiveComponent& component, EOutlineColor color )
	{
		if( color == EOutlineColor::OC_NONE )
		{
			UKRBlueprintFunctionLibrary::HideOutline( &component );
		}
		else
		{
			UKRBlueprintFunctionLibrary::ShowOutline( &component, color );
		}
	}

	/** Outlines the meshes that the actor draws itself. */
	static void SetOwnMeshesColor( const AActor& actor, EOutlineColor color )
	{
		for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( &actor ) )
		{
			if( !IsIgnored( *Mesh ) && !IsDrawnAsInstance( *Mesh ) && Mesh->ShouldCreateRenderState() )
			{
				SetColor( *Mesh, color );
			}
		}
	}

	static void SetProxyColor( UStaticMeshComponent& proxy, EOutlineColor color )
	{
		proxy.SetVisibility( color != EOutlineColor::OC_NONE, true );
		SetColor( proxy, color );
	}

	template<class T> static void SetProxiesColor( const TMap<FName, TObjectPtr<T>>& proxies, EOutlineColor color )
	{
		for( const TPair<FName, TObjectPtr<T>>& Proxy : proxies )
		{
			if( IsValid( Proxy.Value ) )
			{
				SetProxyColor( *Proxy.Value, color );
			}
		}
	}

	template<class T> static T* FindLiveProxy( const TMap<FName, TObjectPtr<T>>& proxies, FName identifier )
	{
		T* const Proxy = proxies.FindRef( identifier );
		return IsValid( Proxy ) ? Proxy : nullptr;
	}

	template<class T> static void RemoveProxy( TMap<FName, TObjectPtr<T>>& proxies, FName identifier )
	{
		if( T* const Proxy = FindLiveProxy( proxies, identifier ) )
		{
			Proxy->DestroyComponent();
		}
		proxies.Remove( identifier );
	}

	/** Returns the effect actor that is materialising the actor; null if it is no building or stands finished. */
	static AKRBuildEffectActor* FindRunningBuildEffect( const AActor* actor )
	{
		const AKRBuildable* const Building = Cast<AKRBuildable>( actor );
		AKRBuildEffectActor* const Effect = Building && Building->IsPlayingBuildEffect() ? Building->GetBuildEffectActor() : nullptr;
		return IsValid( Effect ) ? Effect : nullptr;
	}
}

UKROutlineComponent* UKROutlineComponent::Get( const UWorld* world )
{
	const APlayerController* const Controller = world ? world->GetFirstPlayerController() : nullptr;
	const AKRCharacterPlayer* const Character = Controller ? Cast<AKRCharacterPlayer>( Controller->GetCharacter() ) : nullptr;
	return Character ? Character->GetOutline() : nullptr;
}

bool UKROutlineComponent::IsOwnedByLocalPlayer() const
{
	const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( GetOwner() );
	return Character && Character->IsLocallyControlled();
}

// ---------------------------------------------------------------------------------------------------------------------
// States

int32 UKROutlineComponent::FindStateIndex( const AActor* actor ) const
{
	return actor ? mActorOutlineStates.IndexOfByPredicate( [ actor ]( const FActorOutlineState& state ) { return state.Actor == actor; } ) : INDEX_NONE;
}

FActorOutlineState* UKROutlineComponent::GetOutlineStateForActor( const AActor* actor )
{
	const int32 Index = KROutline::IsAlive( actor ) ? FindStateIndex( actor ) : INDEX_NONE;
	return Index != INDEX_NONE ? &mActorOutlineStates[ Index ] : nullptr;
}

const FActorOutlineState* UKROutlineComponent::GetOutlineStateForActor( const AActor* actor ) const
{
	const int32 Index = FindStateIndex( actor );
	return Index != INDEX_NONE ? &mActorOutlineStates[ Index ] : nullptr;
}

EOutlineColor UKROutlineComponent::GetOutlineStateColorForActor( const AActor* actor ) const
{
	const FActorOutlineState* const State = GetOutlineStateForActor( actor );
	return State ? State->OutlineColor : EOutlineColor::OC_NONE;
}

void UKROutlineComponent::ShowOutline( AActor* actorToOutline, EOutlineColor color, bool createDefaultProxies, bool onlyHighlightProxies )
{
	if( !IsOwnedByLocalPlayer() )
	{
		return;
	}
	if( color == EOutlineColor::OC_NONE )
	{
		HideOutline( actorToOutline );
		return;
	}
	if( !KROutline::IsAlive( actorToOutline ) )
	{
		UE_LOG( LogGame, Error, TEXT( "UKROutlineComponent::ShowOutline - Trying to show outline for invalid actor." ) );
		return;
	}

	FActorOutlineState* State = GetOutlineStateForActor( actorToOutline );
	if( !State )
	{
		State = &mActorOutlineStates.AddDefaulted_GetRef();
		State->Actor = actorToOutline;
		if( createDefaultProxies )
		{
			CreateDefaultProxies( *State );
		}
		actorToOutline->OnDestroyed.AddUniqueDynamic( this, &UKROutlineComponent::HideOutline );
	}
	else if( onlyHighlightProxies && !State->OnlyHighlightProxies )
	{
		// From now on the updates pass the actor's own meshes by, so they would keep their outline for ever.
		KROutline::SetOwnMeshesColor( *actorToOutline, EOutlineColor::OC_NONE );
	}

	if( State->OutlineColor != color || State->OnlyHighlightProxies != onlyHighlightProxies )
	{
		State->OutlineColor = color;
		State->OnlyHighlightProxies = onlyHighlightProxies;
		UpdateOutlineState( *State );
	}
}

void UKROutlineComponent::HideOutline( AActor* actor )
{
	// The state is looked up first, because the destroyed event passes an actor that is no longer alive.
	const int32 Index = FindStateIndex( actor );
	if( Index == INDEX_NONE )
	{
		UE_CLOG( !IsValid( actor ), LogGame, Error, TEXT( "UKROutlineComponent::HideOutline - Trying to hide outline for invalid actor." ) );
		return;
	}

	FActorOutlineState& State = mActorOutlineStates[ Index ];
	for( const TPair<FName, TObjectPtr<UStaticMeshComponent>>& Proxy : State.OutlineProxies )
	{
		if( IsValid( Proxy.Value ) )
		{
			Proxy.Value->DestroyComponent();
		}
	}
	State.OutlineProxies.Empty();
	State.OutlineColor = EOutlineColor::OC_NONE;
	UpdateOutlineState( State );

	// The instanced proxies are left to the garbage collector, which takes no component that the character still lists as its own.
	for( const TPair<FName, TObjectPtr<UInstancedStaticMeshComponent>>& Proxy : State.InstancedOutlineProxies )
	{
		if( IsValid( Proxy.Value ) )
		{
			Proxy.Value->UnregisterComponent();
			GetOwner()->RemoveOwnedComponent( Proxy.Value );
		}
	}
	actor->OnDestroyed.RemoveAll( this );
	mActorOutlineStates.RemoveAt( Index );
}

void UKROutlineComponent::UpdateOutlineState( const FActorOutlineState& state )
{
	if( !IsValid( state.Actor ) || UpdateBuildEffectOutline( state ) )
	{
		return;
	}
	if( !state.OnlyHighlightProxies )
	{
		KROutline::SetOwnMeshesColor( *state.Actor, state.OutlineColor );
	}
	KROutline::SetProxiesColor( state.OutlineProxies, state.OutlineColor );
	KROutline::SetProxiesColor( state.InstancedOutlineProxies, state.OutlineColor );
}

// ---------------------------------------------------------------------------------------------------------------------
// Buildings that are still materialising

bool UKROutlineComponent::UpdateBuildEffectOutline( const FActorOutlineState& state )
{
	AKRBuildEffectActor* const Effect = KROutline::FindRunningBuildEffect( state.Actor );
	if( !Effect )
	{
		return false;
	}
	if( state.OutlineColor == EOutlineColor::OC_DISMANTLE )
	{
		Effect->SetDismantle( true );
		Effect->GetBind( state.Actor->GetClass() ).AddUniqueDynamic( this, &UKROutlineComponent::BuildEffectFinished );
		return true;
	}

	// Buildings share an effect, and another one that is marked still needs both the dismantle mode and the end of the effect.
	if( !HasDismantleOutlineIn( *Effect ) )
	{
		Effect->GetBind( state.Actor->GetClass() ).RemoveAll( this );
		Effect->SetDismantle( false );
	}
	return false;
}

bool UKROutlineComponent::HasDismantleOutlineIn( const AKRBuildEffectActor& effect ) const
{
	return mActorOutlineStates.ContainsByPredicate( [ &effect ]( const FActorOutlineState& state )
		{ return state.OutlineColor == EOutlineColor::OC_DISMANTLE && KROutline::FindRunningBuildEffect( state.Actor ) == &effect; } );
}

void UKROutlineComponent::BuildEffectFinished()
{
	for( const FActorOutlineState& State : mActorOutlineStates )
	{
		if( State.OutlineColor == EOutlineColor::OC_DISMANTLE )
		{
			UpdateOutlineState( State );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Proxies

UStaticMeshComponent* UKROutlineComponent::FindOrAddOutlineProxy( const AActor* actor, FName identifier )
{
	FActorOutlineState* const State = GetOutlineStateForActor( actor );
	if( !State )
	{
		return nullptr;
	}
	UStaticMeshComponent* const Proxy = KROutline::FindLiveProxy( State->OutlineProxies, identifier );
	return Proxy ? Proxy : CreateOutlineProxy( *State, identifier );
}

UInstancedStaticMeshComponent* UKROutlineComponent::FindOrAddInstancedOutlineProxy( const AActor* actor, FName identifier )
{
	FActorOutlineState* const State = GetOutlineStateForActor( actor );
	if( !State )
	{
		return nullptr;
	}
	UInstancedStaticMeshComponent* const Proxy = KROutline::FindLiveProxy( State->InstancedOutlineProxies, identifier );
	return Proxy ? Proxy : CreateInstancedOutlineProxy( *State, identifier );
}

void UKROutlineComponent::RemoveOutlineProxy( const AActor* actor, FName identifier )
{
	if( FActorOutlineState* const State = GetOutlineStateForActor( actor ) )
	{
		KROutline::RemoveProxy( State->OutlineProxies, identifier );
	}
}

void UKROutlineComponent::RemoveInstancedOutlineProxy( const AActor* actor, FName identifier )
{
	if( FActorOutlineState* const State = GetOutlineStateForActor( actor ) )
	{
		KROutline::RemoveProxy( State->InstancedOutlineProxies, identifier );
	}
}

UStaticMeshComponent* UKROutlineComponent::CreateOutlineProxy( FActorOutlineState& state, FName identifier )
{
	UStaticMeshComponent* const Proxy = NewObject<UStaticMeshComponent>( this );
	SetupOutlineProxyComponent( state, *Proxy );
	state.OutlineProxies.Add( identifier, Proxy );
	return Proxy;
}

UInstancedStaticMeshComponent* UKROutlineComponent::CreateInstancedOutlineProxy( FActorOutlineState& state, FName identifier )
{
	// A proxy is attached to nothing, so this one stands at the world origin and its instances are in world space.
	UInstancedStaticMeshComponent* const Proxy = NewObject<UInstancedStaticMeshComponent>( this );
	SetupOutlineProxyComponent( state, *Proxy );
	state.InstancedOutlineProxies.Add( identifier, Proxy );
	return Proxy;
}

void UKROutlineComponent::SetupOutlineProxyComponent( const FActorOutlineState& state, UStaticMeshComponent& proxy )
{
	proxy.SetMobility( EComponentMobility::Movable );
	proxy.SetRenderInDepthPass( false );
	proxy.SetRenderInMainPass( false );
	proxy.SetCanEverAffectNavigation( false );
	proxy.SetCollisionEnabled( ECollisionEnabled::NoCollision );
	proxy.SetCastShadow( false );
	proxy.bDisallowNanite = true;
	proxy.RegisterComponent();
	KROutline::SetProxyColor( proxy, state.OutlineColor );
}
