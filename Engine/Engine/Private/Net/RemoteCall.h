#pragma once

#include "Containers/UnrealString.h"

class FNetBitReader;
class FNetBitWriter;
class UFunction;
class UObject;

/** How a call travels: the number of the function within the object's class, and the arguments that are not empty. */
namespace NetCalls
{
	/** Writes each argument exactly once. False if something cannot be written. */
	bool Write(FNetBitWriter& Writer, UObject* Target, UFunction* Function, void* Parms);
	/** Null if the class has no such function. */
	UFunction* ReadFunction(FNetBitReader& Reader, UObject* Target);
	/** Reads the arguments and runs the body. OutRefusal tells why the validation refused them. */
	void ReadAndInvoke(FNetBitReader& Reader, UObject* Target, UFunction* Function, FString& OutRefusal);
}
