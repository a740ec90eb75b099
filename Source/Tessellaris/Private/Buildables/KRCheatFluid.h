#pragma once

#include "Buildables/KRBuildable.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeSubsystem.h"

/** What the creative fluid sink and spawner do alike. */
namespace KRCheatFluid
{
	/** A rate below this, in cubic metres per second, means no limit. */
	inline constexpr float LeastLimitedRate = 0.0001f;

	/** Finds the building's only pipe connection, shapes the fluid box at it and joins the pipe network. Does nothing unless there is exactly one. */
	template<class BuildingType> void SetUp( BuildingType& building, TObjectPtr<UKRPipeConnectionComponent>& out_connection )
	{
		const TInlineComponentArray<UKRPipeConnectionComponent*> Connections( &building );
		if( Connections.Num() != 1 )
		{
			return;
		}
		out_connection = Connections[ 0 ];
		if( AKRPipeSubsystem* const Subsystem = AKRPipeSubsystem::GetForSimulating( building ) )
		{
			Subsystem->RegisterFluidIntegrant( &building );
		}

		FFluidBox& Box = *building.GetFluidBox();
		Box.SetHeightsBetween( out_connection->GetComponentLocation(), out_connection->GetComponentLocation() );
		Box.ColumnHeight = 2.f;
		Box.MaxContent = 5.f;
	}

	/** Returns a list that holds the connection, or an empty list for null. */
	inline TArray<UKRPipeConnectionComponent*> ListOf( UKRPipeConnectionComponent* connection )
	{
		return connection ? TArray<UKRPipeConnectionComponent*>{ connection } : TArray<UKRPipeConnectionComponent*>();
	}

	/** Returns the measured rate after a step that has moved this volume. It does not divide by the step, which may be 0. */
	inline float SmoothRate( float measuredRate, float volume, float deltaTime )
	{
		constexpr float SmoothingPerSecond = 2.5f;
		return volume * SmoothingPerSecond + ( 1.f - SmoothingPerSecond * deltaTime ) * measuredRate;
	}
}
