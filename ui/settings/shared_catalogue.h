#pragma once

class catalogue;

// The catalogue of the packages, for those whom nobody hands it, such as a context menu. Start-up sets it.
inline catalogue* g_catalogue = nullptr;
