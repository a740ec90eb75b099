#pragma once

#include "Containers/UnrealString.h"

class FNetBitReader;
class FNetBitWriter;
class UFunction;
class UObject;

/** Writes and reads remote calls. A call is the number of the function within the object's class, and the arguments that differ from their defaults. */
namespace NetCalls
{
	/** Writes a call. Returns false if an argument cannot be written. */
	bool Write(FNetBitWriter& Writer, UObject* Target, UFunction* Function, void* Parms);
	/** Returns null if the class has no such function. */
	UFunction* ReadFunction(FNetBitReader& Reader, UObject* Target);
	/** Reads the arguments and runs the function. If its validation fails, OutRefusal tells why. */
	void ReadAndInvoke(FNetBitReader& Reader, UObject* Target, UFunction* Function, FString& OutRefusal);
}
