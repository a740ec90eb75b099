#pragma once

#include "Components/ActorComponent.h"
#include "NavAreas/NavArea.h"
#include "Templates/SubclassOf.h"
#include "NavModifierComponent.generated.h"

/** Turns the ground inside its actor's collision into a kind of area. */
UCLASS(ClassGroup=(Navigation), meta=(BlueprintSpawnableComponent), hidecategories=(Activation))
class NAVIGATIONSYSTEM_API UNavModifierComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Navigation)
	TSubclassOf<UNavArea> AreaClass = UNavArea_Null::StaticClass();

	/** The half size of the box around the actor that is changed if the actor has no collision. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Navigation)
	FVector FailsafeExtent = FVector(100.0);

	UFUNCTION(BlueprintCallable, Category="AI|Navigation")
	void SetAreaClass(TSubclassOf<UNavArea> NewAreaClass);

	/** Returns the box that the component changes. */
	FBox GetNavigationBounds() const;

	virtual void BeginPlay() override;
	virtual void EndPlay(const EEndPlayReason::Type EndPlayReason) override;
};
