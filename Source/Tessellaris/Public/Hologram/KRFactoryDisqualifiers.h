#pragma once

#include "Hologram/KRConstructDisqualifier.h"

#include "KRFactoryDisqualifiers.generated.h"

/** An end of the wire is missing, or is not one that the wire can have. */
UCLASS()
class TESSELLARIS_API UKRCDWireSnap : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDWireSnap() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "WireSnap", "A wire must run between two power connections." ); }
};

/** A connection has no room for another wire. */
UCLASS()
class TESSELLARIS_API UKRCDWireTooManyConnections : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDWireTooManyConnections() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "WireTooManyConnections", "There is no room for another wire here." ); }
};

/** The two ends of the wire are linked already. */
UCLASS()
class TESSELLARIS_API UKRCDWireConnectionAlreadyExists : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDWireConnectionAlreadyExists()
	{
		mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "WireConnectionAlreadyExists", "These two are connected already." );
	}
};

/** The wire is longer than its class allows. */
UCLASS()
class TESSELLARIS_API UKRCDWireTooLong : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDWireTooLong() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "WireTooLong", "The wire is too long." ); }
};

/** The building hangs under foundations, and has snapped to none. */
UCLASS()
class TESSELLARIS_API UKRCDMustSnapToCeiling : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDMustSnapToCeiling() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "MustSnapToCeiling", "This must be placed on a ceiling." ); }
};

/** The building may stand only once in a world. */
UCLASS()
class TESSELLARIS_API UKRCDUniqueBuilding : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDUniqueBuilding() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "UniqueBuilding", "This has been built already." ); }
};

/** The ports of the new building do not fit the belts of the one that it replaces. */
UCLASS()
class TESSELLARIS_API UKRCDInvalidUpgradeConnections : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDInvalidUpgradeConnections()
	{
		mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "InvalidUpgradeConnections", "The belts do not fit the new building." );
	}
};

/** The belt bends under the splitter or merger. */
UCLASS()
class TESSELLARIS_API UKRCDConveyorAttachmentTooSharpTurn : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDConveyorAttachmentTooSharpTurn()
	{
		mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "ConveyorAttachmentTooSharpTurn", "The belt bends too much here." );
	}
};

/** Another building stands on the resource. */
UCLASS()
class TESSELLARIS_API UKRCDResourceNodeIsOccuped : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDResourceNodeIsOccuped() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "ResourceNodeIsOccuped", "This resource node is in use." ); }
};

/** The resource is a deposit, which can only be mined by hand. */
UCLASS()
class TESSELLARIS_API UKRCDResourceDeposit : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDResourceDeposit() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "ResourceDeposit", "A deposit can only be mined by hand." ); }
};

/** The water under the pump is not deep enough. */
UCLASS()
class TESSELLARIS_API UKRCDResourceIsTooShallow : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDResourceIsTooShallow() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "ResourceIsTooShallow", "The water is too shallow." ); }
};
