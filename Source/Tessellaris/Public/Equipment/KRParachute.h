#pragma once

#include "Equipment/KREquipment.h"
#include "KRParachute.generated.h"

class UKRParachuteSettings;

/** Back equipment that slows a fall. */
// TODO(Equipment): deploying and packing it.
UCLASS()
class TESSELLARIS_API AKRParachute : public AKREquipment
{
	GENERATED_BODY()

public:
	UPROPERTY( EditDefaultsOnly, Category = "Parachute" )
	TObjectPtr<UKRParachuteSettings> mParachuteSettings;
};
