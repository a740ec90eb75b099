#pragma once

#include "CoreMinimal.h"
#include "Factory/KRProductionStatus.h"

/** Returns the red, green and blue of a status, for the indicators that are coloured through a material parameter. */
inline FVector GetProductionStatusColor( EProductionStatus status )
{
	switch( status )
	{
	case EProductionStatus::IS_PRODUCING: return FVector( 0.0, 1.0, 0.0 );
	case EProductionStatus::IS_PRODUCING_WITH_CRYSTAL: return FVector( 0.15, 0.225, 0.75 );
	case EProductionStatus::IS_STANDBY: return FVector( 1.0, 1.0, 0.0 );
	case EProductionStatus::IS_ERROR: return FVector( 1.0, 0.0, 0.0 );
	default: return FVector::ZeroVector;
	}
}
