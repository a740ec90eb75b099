#pragma once

#include "Hologram/KRConstructDisqualifier.h"

#include "KRConveyorDisqualifiers.generated.h"

/** The start of a belt has neither a connection nor a pole. */
UCLASS()
class TESSELLARIS_API UKRCDBeltMustSnap : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDBeltMustSnap();
};

/** A belt is longer than its hologram allows. */
UCLASS()
class TESSELLARIS_API UKRCDConveyorTooLong : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDConveyorTooLong();
};

/** A belt is shorter than half its mesh, or a lift has no length between its floor holes. */
UCLASS()
class TESSELLARIS_API UKRCDConveyorTooShort : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDConveyorTooShort();
};

/** A belt climbs or drops too steeply between two of its points. */
UCLASS()
class TESSELLARIS_API UKRCDConveyorTooSteep : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDConveyorTooSteep();
};

/** No belt can be routed between the two ends. */
UCLASS()
class TESSELLARIS_API UKRCDConveyorInvalidShape : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDConveyorInvalidShape();
};
