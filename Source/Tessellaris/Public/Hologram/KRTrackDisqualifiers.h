#pragma once

#include "Hologram/KRConstructDisqualifier.h"

#include "KRTrackDisqualifiers.generated.h"

/** The track is shorter than one piece of its mesh. */
UCLASS()
class TESSELLARIS_API UKRCDTrackTooShort : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDTrackTooShort() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "TrackTooShort", "The track is too short." ); }
};

/** The track is longer than its hologram allows. */
UCLASS()
class TESSELLARIS_API UKRCDTrackTooLong : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDTrackTooLong() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "TrackTooLong", "The track is too long." ); }
};

/** Seen from above, the track bends too tightly for a train. */
UCLASS()
class TESSELLARIS_API UKRCDTrackTrunToSharp : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDTrackTrunToSharp() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "TrackTrunToSharp", "The track bends too sharply." ); }
};

/** The track is too steep for a train. */
UCLASS()
class TESSELLARIS_API UKRCDTrackTooSteep : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDTrackTooSteep() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "TrackTooSteep", "The track is too steep." ); }
};

/** The end would become a switch in both directions. */
UCLASS()
class TESSELLARIS_API UKRCDInvalidDoubleSwitch : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDInvalidDoubleSwitch() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "InvalidDoubleSwitch", "Two switches cannot face each other." ); }
};

/** The switch has three branches already. */
UCLASS()
class TESSELLARIS_API UKRCDTooManySwitchPositions : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDTooManySwitchPositions()
	{
		mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "TooManySwitchPositions", "This switch has no room for another branch." );
	}
};

/** The building or vehicle needs a track, and stands on none. */
UCLASS()
class TESSELLARIS_API UKRCDMustHaveRailRoadTrack : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDMustHaveRailRoadTrack() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "MustHaveRailRoadTrack", "This must be placed on a railroad track." ); }
};

/** Another signal stands at the same end of the track and faces the same way. */
UCLASS()
class TESSELLARIS_API UKRCDSignalAlreadyPlaced : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDSignalAlreadyPlaced() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "SignalAlreadyPlaced", "There is a signal here already." ); }
};

/** The track ends at the signal, so there is nothing to guard. */
UCLASS()
class TESSELLARIS_API UKRCDSignalCannotBePlaceAtTheEndOfATrack : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDSignalCannotBePlaceAtTheEndOfATrack()
	{
		mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "SignalCannotBePlaceAtTheEndOfATrack", "A signal cannot stand at the end of the line." );
	}
};

/** The vehicle would reach beyond the end of the line. */
UCLASS()
class TESSELLARIS_API UKRCDNotEnoughSpaceOnTrack : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDNotEnoughSpaceOnTrack() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "NotEnoughSpaceOnTrack", "The track is too short for this vehicle." ); }
};

/** The platform can only be built next to another one. */
UCLASS()
class TESSELLARIS_API UKRCDMustAttachToTrainPlatform : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDMustAttachToTrainPlatform()
	{
		mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "MustAttachToTrainPlatform", "This must be attached to another platform." );
	}
};
