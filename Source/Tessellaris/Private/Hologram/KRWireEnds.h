#pragma once

#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologram.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRBuildDescriptor.h"

/** What holograms need to know about the connections at which wires end. */
namespace KRWireEnds
{
	/** Returns the kind of wire that a connection takes. One that is no power connection takes any. */
	inline EPowerConnectionType GetType( const UKRCircuitConnectionComponent* connection )
	{
		const UKRPowerConnectionComponent* const Power = Cast<UKRPowerConnectionComponent>( connection );
		return Power ? Power->GetPowerConnectionType() : EPowerConnectionType::PCT_Any;
	}

	inline bool IsTower( const UKRCircuitConnectionComponent* connection ) { return GetType( connection ) == EPowerConnectionType::PCT_PowerTower; }

	inline bool TakeSameKindOfWire( EPowerConnectionType first, EPowerConnectionType second )
	{
		return first == second || first == EPowerConnectionType::PCT_Any || second == EPowerConnectionType::PCT_Any;
	}

	inline bool TakeSameKindOfWire( const UKRCircuitConnectionComponent& first, const UKRCircuitConnectionComponent& second )
	{
		return TakeSameKindOfWire( GetType( &first ), GetType( &second ) );
	}

	/** Returns whether the connection exists, and its building is not being dismantled. */
	inline bool IsLive( const UKRCircuitConnectionComponent* connection )
	{
		return IsValid( connection ) && FHologramHelpers::IsStanding( connection->GetOwner() );
	}

	/** Returns whether the recipe, which may be null, is placed with a hologram of this class. */
	template<class THologram> bool IsRecipePlacedWith( TSubclassOf<UKRRecipe> recipe )
	{
		return AKRHologram::CanSpawnHologramFromRecipe( recipe )
			&& UKRBuildDescriptor::GetHologramClass( UKRRecipe::GetDescriptorForRecipe( recipe ).Get() )->IsChildOf( THologram::StaticClass() );
	}
}
