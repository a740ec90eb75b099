/*
 * Creates the machine's components in the constructor, so each machine has the same ones under the
 * same names.
 */
#include "SavedMachine.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(SavedMachine)

ASavedMachine::ASavedMachine()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root"));
	Input = CreateDefaultSubobject<USavedStore>(TEXT("Input"));
	Output = CreateDefaultSubobject<USavedStore>(TEXT("Output"));
	// This order fixes the indices in Ports: inputs 0 and 1, outputs 2 and 3, power 4.
	for (const TCHAR* Name : { TEXT("Input0"), TEXT("Input1"), TEXT("Output0"), TEXT("Output1"), TEXT("Power") })
	{
		USavedPort* Port = CreateDefaultSubobject<USavedPort>(Name);
		Port->SetupAttachment(RootComponent);
		Ports.Add(Port);
	}
}
