/*
 * Answers questions about a building's connections by looking through its components at the time
 * of the call, with no cached counts. VerifyDefaults is the check of the building's setup: it
 * rejects an old clearance box and then has the port names tested. The checks stop at the first
 * mistake and write the message only when they fail. The debug display passes the ports on,
 * numbered in the order in which they are found.
 */
#include "Buildables/KRBuildable.h"

#include "Algo/Count.h"
#include "Components/BoxComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "DisplayDebugHelpers.h"
#include "Power/KRPowerConnectionComponent.h"

int32 AKRBuildable::GetNumFactoryConnections() const { return TInlineComponentArray<UKRFactoryConnectionComponent*>( this ).Num(); }

// Counts ports whose direction is exactly output, so a port that allows any direction is left out.
uint8 AKRBuildable::GetNumFactoryOuputConnections() const
{
	const auto IsOutput = []( const UKRFactoryConnectionComponent* port ) { return port->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT; };
	return static_cast<uint8>( Algo::CountIf( TInlineComponentArray<UKRFactoryConnectionComponent*>( this ), IsOutput ) );
}

int32 AKRBuildable::GetNumPowerConnections() const { return TInlineComponentArray<UKRPowerConnectionComponent*>( this ).Num(); }

bool AKRBuildable::VerifyDefaults( FString& out_message )
{
	for( const UBoxComponent* Box : TInlineComponentArray<UBoxComponent*>( this ) )
	{
		if( Box->GetName().Equals( TEXT( "Clearance" ), ESearchCase::IgnoreCase ) )
		{
			out_message = TEXT( "Legacy clearance component found! Replace with ClearanceData!" );
			return false;
		}
	}
	FString Mistake;
	if( !CheckFactoryConnectionComponents( Mistake ) )
	{
		out_message = FString::Printf( TEXT( "Checking of factory connection components failed: %s" ), *Mistake );
		return false;
	}
	return true;
}

static const TCHAR* GetNameInPortNames( EFactoryConnectionDirection direction )
{
	switch( direction )
	{
	case EFactoryConnectionDirection::FCD_INPUT: return TEXT( "Input" );
	case EFactoryConnectionDirection::FCD_OUTPUT: return TEXT( "Output" );
	case EFactoryConnectionDirection::FCD_ANY: return TEXT( "Any" );
	default: return TEXT( "SnapOnly" );
	}
}

bool AKRBuildable::CheckFactoryConnectionComponents( FString& out_message ) const
{
	for( const UKRFactoryConnectionComponent* Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( this ) )
	{
		const TCHAR* const Connector = Port->GetConnector() == EFactoryConnectionConnector::FCC_PIPE ? TEXT( "Pipe" ) : TEXT( "Conveyor" );
		const TCHAR* const Direction = GetNameInPortNames( Port->GetDirection() );

		// The name is peeled from the front until the id is left: "ConveyorInput0" becomes
		// "Input0" and then "0". The connector part is optional, so "Input0" passes too.
		// "ConveyorInput" fails because an empty rest is not numeric, and "Output0" fails on an
		// input port.
		FString Rest = Port->GetName();
		Rest.RemoveFromStart( Connector );
		if( !Rest.RemoveFromStart( Direction ) || !Rest.IsNumeric() )
		{
			out_message = FString::Printf( TEXT( "Error: '%s' is not a valid name for this factory connection, the proper name is '(%s)%s{id}'" ),
				*Port->GetName(), Connector, Direction );
			return false;
		}
	}
	return true;
}

void AKRBuildable::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	// Ports are drawn only when this debug category is switched on.
	if( !debugDisplay.IsDisplayOn( TEXT( "FactoryConnections" ) ) )
	{
		return;
	}
	int32 Index = 0;
	for( UKRFactoryConnectionComponent* Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( this ) )
	{
		Port->DisplayDebug( Index++, canvas, debugDisplay, YL, YPos );
	}
}
