#include "Railroad/KRTrain.h"

void AKRTrain::SetSelfDrivingEnabled( bool isEnabled )
{
	// TODO(Railroad): switch self-driving on and off, and hand the controls over.
}

void AKRTrain::TickAtc( float deltaTime )
{
	// TODO(Railroad): look for the signals, switches and stations ahead.
}

void AKRTrain::TickSelfDriving( float deltaTime )
{
	// TODO(Railroad): follow the time table.
}

void AKRTrain::TickPlayerDriving( float deltaTime )
{
	// TODO(Railroad): throw the next switch to where the driver steers.
}
